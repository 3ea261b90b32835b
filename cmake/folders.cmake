# Every folder of the engine is one static library; together they make libfolvane.

set_property(GLOBAL PROPERTY FOLVANE_LAYERS "")
set_property(GLOBAL PROPERTY FOLVANE_TEST_PROGRAMS "")
set(FOLVANE_DEBUG "" CACHE STRING "Folders to compile for a debugger, like export/docx")

# folvane_folder(PATH [USES FOLDER...] [LINK LIBRARY...] [OPENS LIBRARY...])
#
# Builds all sources that stand in this folder and in its subfolders, which divide one library and
# may use each other. PATH is the folder's name as #include lines write it ("core", "pdf/syntax").
# USES names the folders whose headers it may include (what those use is allowed too, and checked
# by the test "layers"). LINK names outside libraries, OPENS those that are opened on first use, of
# which only the headers count (tests are linked with them). The tests below tests/PATH and the
# benchmarks below bench/PATH come along: a source bench/PATH/NAME.cpp makes one program.
function(folvane_folder path)
  cmake_parse_arguments(ARG "" "" "USES;LINK;OPENS" ${ARGN})
  string(REPLACE "/" "_" name "${path}")
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS "${CMAKE_CURRENT_SOURCE_DIR}/*.cpp")
  folvane_bundle(sources ${sources})
  add_library(fv_${name} STATIC ${sources})
  target_include_directories(fv_${name} PUBLIC
    "${CMAKE_SOURCE_DIR}" "${CMAKE_SOURCE_DIR}/qvpdflib")
  set(below "")
  foreach(used ${ARG_USES})
    string(REPLACE "/" "_" used_name "${used}")
    list(APPEND below fv_${used_name})
  endforeach()
  target_link_libraries(fv_${name} PUBLIC ${below} PRIVATE ${ARG_LINK})
  if("${path}" IN_LIST FOLVANE_DEBUG)
    target_compile_options(fv_${name} PRIVATE -g -O0)
  endif()
  foreach(library ${ARG_OPENS})
    target_include_directories(fv_${name} SYSTEM PRIVATE
      $<TARGET_PROPERTY:${library},INTERFACE_INCLUDE_DIRECTORIES>)
  endforeach()
  string(REPLACE ";" "," uses "${ARG_USES}")
  set_property(GLOBAL APPEND PROPERTY FOLVANE_LAYERS "${path}:${uses}")

  if(FOLVANE_TESTS)
    file(GLOB_RECURSE tests CONFIGURE_DEPENDS "${CMAKE_SOURCE_DIR}/tests/${path}/*.cpp")
    if(tests)
      folvane_bundle(tests ${tests})
      add_executable(${name}_tests ${tests})
      target_link_libraries(${name}_tests PRIVATE fv_${name} fv_test_support
        ${ARG_LINK} ${ARG_OPENS})
      folvane_tests_of(${name}_tests "${path}" "tests/${path}")
    endif()
  endif()
  if(FOLVANE_BENCH)
    file(GLOB_RECURSE benches CONFIGURE_DEPENDS "${CMAKE_SOURCE_DIR}/bench/${path}/*.cpp")
    foreach(bench ${benches})
      get_filename_component(bench_name "${bench}" NAME_WE)
      add_executable(bench_${name}_${bench_name} "${bench}")
      target_link_libraries(bench_${name}_${bench_name} PRIVATE
        fv_${name} benchmark::benchmark_main ${ARG_LINK})
    endforeach()
  endif()
endfunction()

# folvane_tests_of(PROGRAM PREFIX FOLDER): its tests, whose sources stand in that folder, are run as
# "PREFIX: SUITE.NAME".
function(folvane_tests_of program prefix folder)
  # The values of a test that runs several cases are bytes to CTest; their names tell more.
  gtest_discover_tests(${program} TEST_PREFIX "${prefix}: " NO_PRETTY_VALUES
    WORKING_DIRECTORY "${CMAKE_SOURCE_DIR}" DISCOVERY_MODE PRE_TEST
    DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 300)
  set_property(GLOBAL APPEND_STRING PROPERTY FOLVANE_TEST_PROGRAMS
    "${program}:${prefix}:${folder}\n")
endfunction()

# Writes down who may use whom, for the test that reads every #include, and which programs hold
# which tests, for ./check.
function(folvane_finish_folders)
  get_property(layers GLOBAL PROPERTY FOLVANE_LAYERS)
  set(text "")
  foreach(layer IN LISTS layers)
    string(APPEND text "${layer}\n")
  endforeach()
  file(CONFIGURE OUTPUT "${CMAKE_BINARY_DIR}/layers.txt" CONTENT "${text}" @ONLY)
  get_property(programs GLOBAL PROPERTY FOLVANE_TEST_PROGRAMS)
  file(CONFIGURE OUTPUT "${CMAKE_BINARY_DIR}/tests.txt" CONTENT "${programs}" @ONLY)
  if(FOLVANE_TESTS)
    add_test(NAME "layers" COMMAND ${CMAKE_COMMAND}
      -D "SOURCE=${CMAKE_SOURCE_DIR}" -D "LAYERS=${CMAKE_BINARY_DIR}/layers.txt"
      -P "${CMAKE_SOURCE_DIR}/cmake/check_layers.cmake")
  endif()
endfunction()
