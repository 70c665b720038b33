find_package(CURL REQUIRED)
target_link_libraries(bench PRIVATE CURL::libcurl)
