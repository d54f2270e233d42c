# halcyon_version() makes the header that tells the version. The last number is the build: how many commits it
# has, or 0 without a history.
function(halcyon_version)
  set(git git --git-dir=${CMAKE_SOURCE_DIR}/.git)
  execute_process(COMMAND ${git} rev-list --count HEAD OUTPUT_VARIABLE build OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
  execute_process(COMMAND ${git} rev-parse --git-path logs/HEAD OUTPUT_VARIABLE log OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
  if(EXISTS "${log}")
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${log})  # grows with each commit
  endif()
  if(NOT build)
    set(build 0)
  endif()
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/version.h CONTENT
    "#pragma once\n#define HALCYON_VERSION \"${PROJECT_VERSION}.${build}\"\n")
endfunction()

# halcyon_texts() makes a header of each string table in data/texts/; platform/system/texts.h tells how.
function(halcyon_texts)
  file(GLOB tables CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/data/texts/*/*.txt)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${tables})
  foreach(file ${tables})
    string(REGEX MATCH "([^/]+)/([^/]+)[.]txt$" path ${file})
    set(program ${CMAKE_MATCH_1})
    set(table ${CMAKE_MATCH_2})
    file(READ ${file} lines)
    string(REGEX REPLACE "\\\\([^n])" "\\\\\\\\\\1" lines "${lines}")
    string(REPLACE "\"" "\\\"" lines "${lines}")
    string(REPLACE "??" "?\\?" lines "${lines}")
    string(REGEX REPLACE "([0-9]+)\t[^\t]+\t([^\n]*)" "    {\\1, \"\\2\"}," all "${lines}")
    string(REGEX REPLACE "[0-9]+\t-\t[^\n]*\n" "" named "${lines}")
    string(REGEX REPLACE "([0-9]+)\t([^\t]+)\t([^\n]*)" "constexpr TextEntry \\2{\\1, \"\\3\"};" named "${named}")
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/texts/${program}/${table}.h @ONLY CONTENT [[
#pragma once
#include "platform/system/texts.h"
namespace @program@::Text {
@named@constexpr TextEntry @table@Table[] = {
@all@};
}
]])
  endforeach()
  include_directories(${CMAKE_BINARY_DIR}/generated)
endfunction()

# halcyon_test(NAME SOURCES … LIBS …) adds a test program that runs without a display. Cases that
# mostly wait run side by side when APART names them.
function(halcyon_test name)
  cmake_parse_arguments(arg "" "" "SOURCES;LIBS;APART" ${ARGN})
  add_executable(${name} ${arg_SOURCES})
  target_link_libraries(${name} PRIVATE ${arg_LIBS} test_main)
  set(tests ${name})
  list(JOIN arg_APART ":" apart)
  add_test(NAME ${name} COMMAND ${name} --gtest_filter=-${apart})
  foreach(case ${arg_APART})
    add_test(NAME ${name}.${case} COMMAND ${name} --gtest_filter=${case})
    list(APPEND tests ${name}.${case})
  endforeach()
  set_tests_properties(${tests} PROPERTIES ENVIRONMENT
    "QT_QPA_PLATFORM=offscreen;LSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/leaks.txt:print_suppressions=0"
    TIMEOUT 600)
endfunction()

# halcyon_database(FILE DEFINITION) builds the database file FILE, beside the programs, from
# data/DEFINITION.schema.
function(halcyon_database file definition)
  set(target ${CMAKE_RUNTIME_OUTPUT_DIRECTORY}/${file})
  set(source ${CMAKE_SOURCE_DIR}/data/${definition}.schema)
  add_custom_command(OUTPUT ${target} COMMAND makedb ${source} ${target} DEPENDS makedb ${source} VERBATIM)
  add_custom_target(database_${definition} ALL DEPENDS ${target})
endfunction()

# halcyon_fuzz(NAME SAMPLES folder SOURCES …) adds a test that feeds mutations of its samples to a parser
# for some seconds. It is built by clang, which brings the fuzzer, from the sources that it names.
function(halcyon_fuzz name)
  cmake_parse_arguments(arg "" "SAMPLES" "SOURCES" ${ARGN})
  find_program(CLANG NAMES clang++-19 clang++ REQUIRED)
  set(flags -std=c++20 -g -O1 -fPIC -fsanitize=fuzzer,address,undefined -fno-sanitize-recover=undefined)
  set(folder ${CMAKE_CURRENT_BINARY_DIR}/${name})
  set(objects "")
  foreach(source ${arg_SOURCES})
    cmake_path(ABSOLUTE_PATH source)
    cmake_path(GET source STEM stem)
    set(object ${folder}/${stem}.o)
    add_custom_command(OUTPUT ${object} DEPENDS ${source} DEPFILE ${object}.d VERBATIM COMMAND_EXPAND_LISTS
      COMMAND ${CMAKE_CXX_COMPILER_LAUNCHER} ${CLANG} ${flags} -I${CMAKE_SOURCE_DIR} -I${CMAKE_BINARY_DIR}/generated "-isystem$<JOIN:$<TARGET_PROPERTY:Qt6::Core,INTERFACE_INCLUDE_DIRECTORIES>,;-isystem>"
        -MD -MF ${object}.d -c ${source} -o ${object})
    list(APPEND objects ${object})
  endforeach()
  add_custom_command(OUTPUT ${folder}/${name} DEPENDS ${objects} VERBATIM
    COMMAND ${CLANG} ${flags} ${objects} $<TARGET_FILE:Qt6::Core> -o ${folder}/${name})
  add_custom_target(${name} ALL DEPENDS ${folder}/${name})
  file(MAKE_DIRECTORY ${folder}/found)
  add_test(NAME ${name} COMMAND ${folder}/${name} -max_total_time=10 -max_len=1000 -timeout=5 -verbosity=0
    -artifact_prefix=${folder}/ ${folder}/found ${CMAKE_CURRENT_SOURCE_DIR}/${arg_SAMPLES})
endfunction()

# halcyon_precompile() lets all targets share the headers that nearly every file reads, compiled once.
# Only with clang, which loads them lazily: it builds a window's file in a seventh of the time then.
function(halcyon_precompile)
  if(NOT CMAKE_CXX_COMPILER_ID STREQUAL Clang)
    return()
  endif()
  set(common <algorithm> <functional> <map> <memory> <optional> <variant> <vector>
    <QDateTime> <QDialog> <QHash> <QLineEdit> <QMessageBox> <QStringList> <QVariant>)
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/precompiled.cpp CONTENT "")
  foreach(kind program test)
    add_library(${kind}_headers OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/precompiled.cpp)
    set_target_properties(${kind}_headers PROPERTIES AUTOMOC OFF AUTORCC OFF)
    target_include_directories(${kind}_headers SYSTEM PRIVATE $<TARGET_PROPERTY:Qt6::Widgets,INTERFACE_INCLUDE_DIRECTORIES>)
    target_compile_options(${kind}_headers PRIVATE -fPIC "SHELL:-Xclang -fno-pch-timestamp")
    target_precompile_headers(${kind}_headers PRIVATE ${common})
  endforeach()
  if(HALCYON_TESTS)
    target_precompile_headers(test_headers PRIVATE <gtest/gtest.h> <QTest>)
    target_compile_definitions(test_headers PRIVATE QT_GUI_LIB QT_WIDGETS_LIB GTEST_HAS_PTHREAD=1)
    target_include_directories(test_headers SYSTEM PRIVATE $<TARGET_PROPERTY:Qt6::Test,INTERFACE_INCLUDE_DIRECTORIES>)
  endif()

  get_property(folders DIRECTORY PROPERTY SUBDIRECTORIES)
  while(folders)
    list(POP_FRONT folders folder)
    get_property(below DIRECTORY ${folder} PROPERTY SUBDIRECTORIES)
    list(APPEND folders ${below})
    get_property(targets DIRECTORY ${folder} PROPERTY BUILDSYSTEM_TARGETS)
    foreach(target ${targets})
      get_target_property(type ${target} TYPE)
      get_target_property(libraries ${target} LINK_LIBRARIES)
      if(NOT libraries OR type MATCHES "UTILITY|INTERFACE_LIBRARY")
        continue()
      endif()
      target_compile_options(${target} PRIVATE -fPIC)
      if(libraries MATCHES "test_main")
        target_precompile_headers(${target} REUSE_FROM test_headers)
      else()
        target_precompile_headers(${target} REUSE_FROM program_headers)
      endif()
    endforeach()
  endwhile()
endfunction()
