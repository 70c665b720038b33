# What the program looks for beside itself: assets/looks as looks/, the rest of assets/ as assets/.
# Generated files go to the same places and never into the source tree.
add_custom_target(assets ALL
  COMMAND ${CMAKE_COMMAND} -DFROM=${CMAKE_SOURCE_DIR}/assets -DTO=${CMAKE_RUNTIME_OUTPUT_DIRECTORY}
          -P ${CMAKE_SOURCE_DIR}/cmake/copy_assets.cmake
  COMMENT "assets beside the program" VERBATIM)
add_dependencies(pelvantir assets)
