# Copies what changed: FROM/looks to TO/looks, everything else to TO/assets. The roads' pictures go to the worlds, the
# README's nowhere.
file(GLOB_RECURSE files RELATIVE ${FROM} ${FROM}/*)
list(FILTER files EXCLUDE REGEX "^(worlds|readme)/")
foreach(file IN LISTS files)
  if(file MATCHES "^looks/")
    set(target ${TO}/${file})
  else()
    set(target ${TO}/assets/${file})
  endif()
  get_filename_component(folder ${target} DIRECTORY)
  file(MAKE_DIRECTORY ${folder})
  file(COPY_FILE ${FROM}/${file} ${target} ONLY_IF_DIFFERENT)
endforeach()
