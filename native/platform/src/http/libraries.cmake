find_package(CURL REQUIRED)
target_link_libraries(platform PRIVATE CURL::libcurl)
