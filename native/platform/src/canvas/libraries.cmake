embed(platform canvas_shaders ${CMAKE_SOURCE_DIR}/native/platform/src/canvas/canvas.hlsl)
