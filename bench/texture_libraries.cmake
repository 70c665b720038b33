# Its pkg-config file names folders that do not exist.
target_link_libraries(bench PRIVATE squish PkgConfig::STB)
