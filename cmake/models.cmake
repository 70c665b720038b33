# The models and pictures that lie beside the program, made by make_assets in a second whenever it has changed.
set(made_models ${CMAKE_BINARY_DIR}/made-models.stamp)
add_custom_command(OUTPUT ${made_models}
  COMMAND make_assets program ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/assets
  COMMAND ${CMAKE_COMMAND} -E touch ${made_models}
  DEPENDS make_assets COMMENT "models beside the program" VERBATIM)
add_custom_target(models ALL DEPENDS ${made_models})
add_dependencies(pelvantir models)
