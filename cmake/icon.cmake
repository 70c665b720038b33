# The program's icon is drawn by make_assets and linked in.
set(icon ${CMAKE_BINARY_DIR}/icon.png)
add_custom_command(OUTPUT ${icon} COMMAND make_assets icon ${icon} DEPENDS make_assets
                   COMMENT "the program's icon" VERBATIM)
embed(toolbox icon ${icon})
