# Most of a source's compile time goes into headers and templates that its neighbours need too. So
# the sources of a folder are compiled together, in batches, and the headers that nearly all include
# are compiled ahead. Names in unnamed namespaces must therefore differ within a folder; those of tests,
# which are few in each, within a top folder.
#
# Every source also compiles by itself: the target `alone` shows that, and it is what editors find in
# compile_commands.json.

# Bytes of source. Larger batches make a first build quicker, and each change slower.
set(BATCH_SIZE 60000)

add_custom_target(alone)

# CMake's own batches name their sources by absolute paths, so that work trees couldn't share what
# they compiled.
function(write_batch target name text)
  string(REPLACE "/" "." name ${name})
  set(file ${CMAKE_BINARY_DIR}/batches/${target}/${name}.cpp)
  file(CONFIGURE OUTPUT ${file} CONTENT "${text}")
  target_sources(${target} PRIVATE ${file})
endfunction()

# Gives the target the sources of one folder, in as few batches of about equal size as will do.
function(add_folder_batches target folder)
  set(total 0)
  foreach(source ${ARGN})
    file(SIZE ${CMAKE_SOURCE_DIR}/${source} size)
    math(EXPR total "${total} + ${size}")
  endforeach()
  math(EXPR count "${total} / ${BATCH_SIZE} + 1")
  set(before 0)
  foreach(source ${ARGN})
    file(SIZE ${CMAKE_SOURCE_DIR}/${source} size)
    math(EXPR batch "(${before} + ${size} / 2) * ${count} / (${total} + 1) + 1")
    math(EXPR before "${before} + ${size}")
    string(APPEND text${batch} "#include \"${source}\"\n")
  endforeach()
  foreach(batch RANGE 1 ${count})
    if(text${batch})
      write_batch(${target} ${folder}.${batch} "${text${batch}}")
    endif()
  endforeach()
endfunction()

# Compiles the sources, given from the project's root, into the target. KIND is one of add_code_kind.
function(add_batches target kind)
  foreach(source ${ARGN})
    get_filename_component(folder ${source} DIRECTORY)
    if(source MATCHES "^([^/]+)/.*_test\\.cpp$")
      set(folder ${CMAKE_MATCH_1})
    endif()
    list(APPEND folders ${folder})
    list(APPEND in_${folder} ${source})
  endforeach()
  list(REMOVE_DUPLICATES folders)
  foreach(folder ${folders})
    add_folder_batches(${target} ${folder} ${in_${folder}})
  endforeach()
  target_link_libraries(${target} PRIVATE ${kind}_settings)
  target_precompile_headers(${target} REUSE_FROM ${kind}_headers)
  # The warning takes every included file for a header. `alone` still gives it.
  target_compile_options(${target} PRIVATE -Wno-subobject-linkage)
  set_target_properties(${target} PROPERTIES EXPORT_COMPILE_COMMANDS OFF)

  add_library(${target}_alone OBJECT EXCLUDE_FROM_ALL ${ARGN})
  target_link_libraries(${target}_alone PRIVATE ${kind}_settings)
  add_dependencies(alone ${target}_alone)
endfunction()

# A kind of code: its compiler OPTIONS, and the HEADERS that are compiled ahead with them.
function(add_code_kind kind)
  cmake_parse_arguments(PARSE_ARGV 1 given "" "" "OPTIONS;HEADERS")
  add_library(${kind}_settings INTERFACE)
  target_link_libraries(${kind}_settings INTERFACE dependencies)
  target_compile_options(${kind}_settings INTERFACE ${given_OPTIONS})

  add_library(${kind}_headers OBJECT EXCLUDE_FROM_ALL)
  write_batch(${kind}_headers nothing "")
  target_link_libraries(${kind}_headers PRIVATE ${kind}_settings)
  list(TRANSFORM given_HEADERS REPLACE ".+" "<\\0>")
  target_precompile_headers(${kind}_headers PRIVATE ${given_HEADERS})
endfunction()
