# Files are found by folder: adding one edits no list, so merges don't meet in one.

# sources_of(variable folder…): all sources below the folders, main.cpp left out.
function(sources_of variable)
  set(patterns)
  foreach(folder IN LISTS ARGN)
    list(APPEND patterns ${folder}/*.cpp)
  endforeach()
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${patterns})
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  set(${variable} ${sources} PARENT_SCOPE)
endfunction()

# add_room(name USES room…): the room native/windows/src/NAME of the program. It sees itself, the rooms that it
# uses, and what these see: a folder of links holds just that, so any other include does not compile.
function(add_room name)
  cmake_parse_arguments(PARSE_ARGV 1 room "" "" "USES")
  sources_of(sources native/windows/src/${name})
  add_library(${name} STATIC ${sources})
  set(door ${CMAKE_BINARY_DIR}/rooms/${name})
  file(MAKE_DIRECTORY ${door})
  file(CREATE_LINK ${CMAKE_SOURCE_DIR}/native/windows/src/${name} ${door}/${name} SYMBOLIC)
  target_include_directories(${name} PUBLIC ${door})
  target_link_libraries(${name} PUBLIC ${room_USES} pv_core platform)
endfunction()

# add_tool(name library…): a program from native/tools/NAME.
function(add_tool name)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS native/tools/${name}/*.cpp)
  if(sources)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE tools_shared ${ARGN})
  endif()
endfunction()
