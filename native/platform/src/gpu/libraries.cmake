find_package(Vulkan REQUIRED)
target_link_libraries(platform PRIVATE Vulkan::Vulkan)
