find_package(sdbus-c++ REQUIRED)
target_link_libraries(platform PRIVATE SDBusCpp::sdbus-c++)
