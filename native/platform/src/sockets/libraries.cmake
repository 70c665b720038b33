find_package(OpenSSL REQUIRED)
target_link_libraries(platform PRIVATE OpenSSL::SSL OpenSSL::Crypto)
