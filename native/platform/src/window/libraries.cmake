find_package(SDL2 REQUIRED)
find_package(X11 REQUIRED)
target_link_libraries(platform PRIVATE SDL2::SDL2 X11::X11 X11::Xtst X11::xkbcommon)
