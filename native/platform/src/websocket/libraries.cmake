find_package(OpenSSL REQUIRED)
find_package(Boost 1.74 REQUIRED)  # headers only
target_link_libraries(platform PRIVATE OpenSSL::SSL Boost::headers)
