pkg_check_modules(PANGO REQUIRED IMPORTED_TARGET pangoft2 freetype2 fontconfig)
target_link_libraries(platform PRIVATE PkgConfig::PANGO)
add_dependencies(platform assets)  # the fonts lie beside the program
