pkg_check_modules(SQUISH REQUIRED IMPORTED_TARGET libsquish)
target_link_libraries(bench PRIVATE PkgConfig::SQUISH PkgConfig::STB)
