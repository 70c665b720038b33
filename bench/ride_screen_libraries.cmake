pkg_check_modules(IMGUI REQUIRED IMPORTED_TARGET imgui)
target_link_libraries(bench PRIVATE PkgConfig::IMGUI)
