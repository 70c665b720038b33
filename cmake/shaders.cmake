# The shaders' byte code beside the program, so that no start compiles any. Files are named after what they were made
# from; those of earlier texts go.
set(shader_folder ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/shaders)
add_custom_command(OUTPUT ${CMAKE_BINARY_DIR}/shaders.made
  COMMAND ${CMAKE_COMMAND} -E rm -rf ${shader_folder}
  COMMAND pvtool shaders --all ${shader_folder}
  COMMAND ${CMAKE_COMMAND} -E touch ${CMAKE_BINARY_DIR}/shaders.made
  DEPENDS ${shader_texts} native/platform/src/canvas/canvas.hlsl native/windows/src/picture/shader_facts.cpp pvtool
  COMMENT "shaders beside the program" VERBATIM)
add_custom_target(shaders DEPENDS ${CMAKE_BINARY_DIR}/shaders.made)
