# add_test_program(folder library…): one program from tests/FOLDER, and one entry of ctest a file.
# The tests in json_test.cpp belong to the suite "json"; the test "house" checks that.
# A file that includes "gpu_support.h" draws: such files take turns.
find_package(GTest REQUIRED)

# Only this file knows where things lie: definitions with full paths keep a source from being found in the
# compiler's cache by another checkout.
set_source_files_properties(tests/support.cpp PROPERTIES COMPILE_DEFINITIONS
  "SOURCE_FOLDER=\"${CMAKE_SOURCE_DIR}\";PROGRAM_FOLDER=\"${CMAKE_RUNTIME_OUTPUT_DIRECTORY}\"")

function(add_test_program folder)
  file(GLOB sources CONFIGURE_DEPENDS tests/${folder}/*.cpp)
  if(NOT sources)
    return()
  endif()
  set(program ${folder}_tests)
  add_executable(${program} ${sources} tests/support.cpp)
  if("platform" IN_LIST ARGN OR "program" IN_LIST ARGN)
    target_sources(${program} PRIVATE tests/gpu_support.cpp)
  endif()
  target_include_directories(${program} PRIVATE tests)
  target_link_libraries(${program} PRIVATE ${ARGN} GTest::gtest_main)
  foreach(source IN LISTS sources)
    get_filename_component(suite ${source} NAME_WE)
    if(NOT suite MATCHES "_test$")
      continue()
    endif()
    string(REGEX REPLACE "_test$" "" suite ${suite})
    add_test(NAME ${folder}/${suite} COMMAND ${program} --gtest_brief=1 "--gtest_filter=${suite}.*:*/${suite}.*")
    # Only what hangs takes so long: a busy machine needs ten times what an idle one does.
    set_tests_properties(${folder}/${suite} PROPERTIES TIMEOUT 1000)
    file(STRINGS ${source} draws REGEX "gpu_support\\.h")
    if(draws)
      set_tests_properties(${folder}/${suite} PROPERTIES RESOURCE_LOCK gpu)
    endif()
  endforeach()
endfunction()

find_package(ZLIB REQUIRED)  # a second opinion on deflate
add_test_program(core tools_shared ZLIB::ZLIB)
add_dependencies(core_tests models)
add_test_program(platform platform)
if(NOT PELVANTIR_SANITIZED)
  add_test_program(program program tools_shared)
  add_dependencies(program_tests pelvantir pvtool worldgen make_assets)
  set_tests_properties(program/screens PROPERTIES LABELS screens)
endif()
