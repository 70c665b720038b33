# embed(target name file…) links files into a target. The header "embedded/NAME.h" declares
# embedded::NAME(): their names without folders, sorted, each with its bytes.
function(embed target name)
  set(folder ${CMAKE_BINARY_DIR}/embedded/${target})
  set(assembly ".section .rodata\n")
  set(declarations "")
  set(rows "")
  set(sorted)
  foreach(file IN LISTS ARGN)
    get_filename_component(short ${file} NAME)
    get_filename_component(full ${file} ABSOLUTE)
    list(APPEND sorted "${short}|${full}")
  endforeach()
  list(SORT sorted COMPARE STRING)
  set(files)
  set(number 0)
  foreach(entry IN LISTS sorted)
    string(REPLACE "|" ";" entry "${entry}")
    list(GET entry 0 short)
    list(GET entry 1 full)
    list(APPEND files ${full})
    set(label "embedded_${name}_${number}")
    string(APPEND assembly ".balign 16\n.global ${label}\n.global ${label}_end\n"
                           "${label}:\n.incbin \"${full}\"\n${label}_end:\n.byte 0\n")
    string(APPEND declarations "extern \"C\" const unsigned char ${label}[], ${label}_end[];\n")
    string(APPEND rows "      {\"${short}\", {${label}, ${label}_end}},\n")
    math(EXPR number "${number} + 1")
  endforeach()
  string(APPEND assembly ".section .note.GNU-stack,\"\",%progbits\n")
  file(CONFIGURE OUTPUT ${folder}/${name}.s CONTENT "${assembly}" @ONLY)
  file(CONFIGURE OUTPUT ${folder}/embedded/${name}.h @ONLY CONTENT
"#pragma once
#include <span>

#include \"pv/base/embedded_file.h\"

namespace embedded {
std::span<const pv::EmbeddedFile> ${name}();
}
")
  file(CONFIGURE OUTPUT ${folder}/${name}.cpp @ONLY CONTENT
"#include \"embedded/${name}.h\"

${declarations}
std::span<const pv::EmbeddedFile> embedded::${name}() {
  static const pv::EmbeddedFile files[] = {
${rows}  };
  return files;
}
")
  set_source_files_properties(${folder}/${name}.s PROPERTIES OBJECT_DEPENDS "${files}")
  target_sources(${target} PRIVATE ${folder}/${name}.s ${folder}/${name}.cpp)
  target_include_directories(${target} PUBLIC ${folder})
endfunction()
