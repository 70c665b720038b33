find_package(ZLIB REQUIRED)
pkg_check_modules(LIBDEFLATE REQUIRED IMPORTED_TARGET libdeflate)
target_link_libraries(bench PRIVATE ZLIB::ZLIB PkgConfig::LIBDEFLATE)
