pkg_check_modules(CAIRO REQUIRED IMPORTED_TARGET pangocairo cairo)
target_link_libraries(bench PRIVATE PkgConfig::CAIRO)
