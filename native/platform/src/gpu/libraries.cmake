find_package(Vulkan REQUIRED)
pkg_check_modules(XCB REQUIRED IMPORTED_TARGET xcb xcb-shm)
target_link_libraries(platform PRIVATE Vulkan::Vulkan PkgConfig::XCB)
# Vulkan's records are begun with their type alone and filled line by line.
file(GLOB gpu_sources CONFIGURE_DEPENDS native/platform/src/gpu/*.cpp)
set_source_files_properties(${gpu_sources} PROPERTIES COMPILE_OPTIONS -Wno-missing-field-initializers)
