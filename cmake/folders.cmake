# A top folder is one object library (so that the linker drops no class registration) and one
# test program made of the *_test.cpp files beside the code. Files named test_*.cpp are what tests of
# this folder and of those after it share. New files are picked up by themselves.

set(TEST_SHARDS 4)

# The program NAME_test, of the given sources and all folders so far, run in shards.
function(add_tests name)
  get_property(folders GLOBAL PROPERTY FOLDERS)
  get_property(helpers GLOBAL PROPERTY TEST_HELPERS)
  add_executable(${name}_test ${ARGN})
  target_link_libraries(${name}_test PRIVATE ${folders} ${helpers} GTest::gmock GTest::gtest_main)
  math(EXPR last "${TEST_SHARDS} - 1")
  foreach(shard RANGE ${last})
    add_test(NAME ${name}_${shard} COMMAND ${name}_test WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    set_tests_properties(${name}_${shard} PROPERTIES ENVIRONMENT
                         "GTEST_TOTAL_SHARDS=${TEST_SHARDS};GTEST_SHARD_INDEX=${shard};GTEST_BRIEF=1")
  endforeach()
endfunction()

function(add_folder_library name)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${name}/*.cpp)
  set(tests ${sources})
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  set(helpers ${sources})
  list(FILTER helpers INCLUDE REGEX "/test_[^/]*\\.cpp$")
  list(FILTER sources EXCLUDE REGEX "(_(test|bench)|/test_[^/]*)\\.cpp$")
  if(sources)
    add_library(${name} OBJECT ${sources})
    target_link_libraries(${name} PUBLIC dependencies)
    set_property(GLOBAL APPEND PROPERTY FOLDERS ${name})
  endif()
  if(helpers)
    add_library(${name}_helpers OBJECT ${helpers})
    target_link_libraries(${name}_helpers PUBLIC dependencies)
    set_property(GLOBAL APPEND PROPERTY TEST_HELPERS ${name}_helpers)
  endif()
  if(tests)
    add_tests(${name} ${tests})
  endif()
endfunction()

function(add_engine_folder name)
  add_folder_library(${name})
endfunction()

# Methods of the game's own classes can be replaced by scripts while the client runs. These flags
# leave room for a jump at each method's entry and keep every call between .cpp files a real call.
set(REPLACEABLE_CODE -fpatchable-function-entry=8 -falign-functions=16 -fPIC -fsemantic-interposition
                     -fno-devirtualize-speculatively -fno-ipa-icf)

function(add_game_folder name)
  add_folder_library(${name})
  foreach(target ${name} ${name}_test)
    if(TARGET ${target})
      target_compile_options(${target} PRIVATE ${REPLACEABLE_CODE})
      target_compile_definitions(${target} PRIVATE CODE_HAS_ROOM)
    endif()
  endforeach()
endfunction()

# A program is a folder with a main.cpp. The code beside that can have tests.
function(add_program name)
  if(NOT TARGET ${name}_code)
    add_program_code(${name})
  endif()
  get_property(folders GLOBAL PROPERTY FOLDERS)
  add_executable(${name} ${name}/main.cpp)
  target_link_libraries(${name} PRIVATE ${folders} ${name}_code)
endfunction()

# The code beside a program's main.cpp, which tests of the folders that follow can call.
function(add_program_code name)
  file(GLOB sources CONFIGURE_DEPENDS ${name}/*.cpp)
  set(tests ${sources})
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  list(FILTER sources EXCLUDE REGEX "(_test|/main)\\.cpp$")
  add_library(${name}_code OBJECT ${sources})
  target_link_libraries(${name}_code PUBLIC dependencies)
  set_property(GLOBAL APPEND PROPERTY TEST_HELPERS ${name}_code)
  if(tests)
    add_tests(${name} ${tests})
  endif()
endfunction()

function(add_benchmarks)
  get_property(folders GLOBAL PROPERTY FOLDERS)
  get_property(helpers GLOBAL PROPERTY TEST_HELPERS)
  set(sources benchmark/main.cpp benchmark/compare.cpp)
  foreach(folder ${folders})
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${folder}/*_bench.cpp)
    list(APPEND sources ${found})
  endforeach()
  add_executable(benchmarks EXCLUDE_FROM_ALL ${sources})
  target_link_libraries(benchmarks PRIVATE ${folders} ${helpers} GTest::gtest)
endfunction()
