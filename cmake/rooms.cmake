# Files are found by folder: adding one edits no list, so merges don't meet in one.

# add_room(target folder…): a library of all sources below the folders, main.cpp left out.
function(add_room target)
  set(patterns)
  foreach(folder IN LISTS ARGN)
    list(APPEND patterns ${folder}/*.cpp)
  endforeach()
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${patterns})
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  add_library(${target} STATIC ${sources})
endfunction()

# add_tool(name library…): a program from native/tools/NAME.
function(add_tool name)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS native/tools/${name}/*.cpp)
  if(sources)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE tools_shared ${ARGN})
  endif()
endfunction()
