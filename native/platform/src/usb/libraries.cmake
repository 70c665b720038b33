pkg_check_modules(USB REQUIRED IMPORTED_TARGET libusb-1.0)
target_link_libraries(platform PRIVATE PkgConfig::USB)
