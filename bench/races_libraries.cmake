find_package(box2d REQUIRED)
target_link_libraries(bench PRIVATE box2d::box2d)
