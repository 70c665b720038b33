find_package(EXPAT REQUIRED)
target_link_libraries(bench PRIVATE EXPAT::EXPAT)
