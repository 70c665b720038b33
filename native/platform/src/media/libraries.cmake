pkg_check_modules(OPENH264 REQUIRED IMPORTED_TARGET openh264)
pkg_check_modules(AACENC REQUIRED IMPORTED_TARGET vo-aacenc)
target_link_libraries(platform PRIVATE PkgConfig::OPENH264 PkgConfig::AACENC)
