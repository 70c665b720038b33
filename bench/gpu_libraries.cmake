# The baseline records through Vulkan itself, on the device that the layer opened.
target_include_directories(bench PRIVATE native/platform/src)
target_link_libraries(bench PRIVATE Vulkan::Vulkan)
set_source_files_properties(bench/gpu_bench.cpp bench/frame_bench.cpp PROPERTIES COMPILE_OPTIONS -Wno-missing-field-initializers)
