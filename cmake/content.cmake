# The worlds that come with the program and what they share, made by worldgen and make_assets: content/ beside
# the program is laid out as on the server, the catalogue goes to looks/. It takes half a minute, so it is a target
# of its own and only runs again when one of the two tools or the roads' pictures have changed.
add_custom_target(content
  COMMAND ${CMAKE_COMMAND} -DWORLDGEN=$<TARGET_FILE:worldgen> -DMAKE_ASSETS=$<TARGET_FILE:make_assets>
          -DPICTURES=${CMAKE_SOURCE_DIR}/assets/worlds -DTO=${CMAKE_RUNTIME_OUTPUT_DIRECTORY} -P ${CMAKE_SOURCE_DIR}/cmake/make_content.cmake
  DEPENDS worldgen make_assets
  COMMENT "worlds beside the program" VERBATIM)

# Also in a build for debugging: it waits for the same worlds.
foreach(target worldgen make_assets tools_shared)
  target_compile_options(${target} PRIVATE -O2 -ftree-slp-vectorize -ftree-loop-vectorize -fvect-cost-model=dynamic)
endforeach()
