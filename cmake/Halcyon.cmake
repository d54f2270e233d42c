# halcyon_texts(TARGET NAME…) builds the string tables data/texts/NAME.txt into a program or component.
function(halcyon_texts target)
  set(files "")
  foreach(name ${ARGN})
    set(file ${CMAKE_SOURCE_DIR}/data/texts/${name}.txt)
    set_source_files_properties(${file} PROPERTIES QT_RESOURCE_ALIAS ${name}.txt)
    list(APPEND files ${file})
  endforeach()
  qt_add_resources(${target} ${target}_texts PREFIX /texts FILES ${files})
endfunction()

# halcyon_test(NAME SOURCES … LIBS …) adds a test program that runs without a display.
function(halcyon_test name)
  cmake_parse_arguments(arg "" "" "SOURCES;LIBS" ${ARGN})
  add_executable(${name} ${arg_SOURCES})
  target_link_libraries(${name} PRIVATE ${arg_LIBS} test_main)
  add_test(NAME ${name} COMMAND ${name})
  set_tests_properties(${name} PROPERTIES ENVIRONMENT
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
