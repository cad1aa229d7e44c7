# A top folder is one object library (so that the linker drops no class registration) and one
# test program made of the *_test.cpp files beside the code. Files named test_*.cpp are what tests of
# this folder and of those after it share. New files are picked up by themselves.

# Methods of the game's own classes can be replaced by scripts while the client runs. These flags
# leave room for a jump at each method's entry and keep every call of a method that is defined in a
# .cpp a real call, also within a batch.
set(REPLACEABLE_CODE -fpatchable-function-entry=8 -falign-functions=16 -fPIC -fsemantic-interposition
                     -fno-devirtualize-speculatively -fno-ipa-icf -DCODE_HAS_ROOM)
# Scripts hand the game any number, so sums of ints wrap there instead of being undefined.
set(GAME_CODE ${REPLACEABLE_CODE} -fwrapv)

set(COMMON_HEADERS
    algorithm atomic chrono cmath deque filesystem functional map mutex span thread unordered_map
    fmt/core.h engine/base/log.h engine/object/register.h engine/scene/scene_object.h)

add_code_kind(engine HEADERS ${COMMON_HEADERS})
add_code_kind(game OPTIONS ${GAME_CODE} HEADERS ${COMMON_HEADERS})
add_code_kind(test OPTIONS ${GAME_CODE} -O0 HEADERS ${COMMON_HEADERS} gmock/gmock.h)
target_link_libraries(test_settings INTERFACE GTest::gmock)

function(find_sources result pattern)
  file(GLOB_RECURSE found CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${pattern})
  set(${result} ${found} PARENT_SCOPE)
endfunction()

# An object library of the sources, if there are any, which joins the global list LIST.
function(add_objects name kind list)
  if(ARGN)
    add_library(${name} OBJECT)
    add_batches(${name} ${kind} ${ARGN})
    set_property(GLOBAL APPEND PROPERTY ${list} ${name})
  endif()
endfunction()

# The program NAME_test, of the folder's tests and all folders so far, run in shards.
function(add_tests name)
  find_sources(helpers ${name}/test_*.cpp)
  add_objects(${name}_helpers engine TEST_HELPERS ${helpers})
  find_sources(tests ${name}/*_test.cpp)
  get_property(folders GLOBAL PROPERTY FOLDERS)
  get_property(helpers GLOBAL PROPERTY TEST_HELPERS)
  add_executable(${name}_test)
  add_batches(${name}_test test ${tests})
  target_link_libraries(${name}_test PRIVATE ${folders} ${helpers} GTest::gtest_main)
  set(shards 4)
  set(cost 1)
  if(name STREQUAL client)  # its scenarios take longest, so they are spread wide and begin first
    set(shards 12)
    set(cost 10)
  endif()
  math(EXPR last "${shards} - 1")
  foreach(shard RANGE ${last})
    add_test(NAME ${name}_${shard} COMMAND ${name}_test WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    set_tests_properties(${name}_${shard} PROPERTIES COST ${cost} ENVIRONMENT
                         "GTEST_TOTAL_SHARDS=${shards};GTEST_SHARD_INDEX=${shard}")
  endforeach()
endfunction()

function(find_code result name)
  find_sources(sources ${name}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "(_test|_bench|/test_[^/]*|^${name}/main)\\.cpp$")
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# KIND is engine or game.
function(add_folder name kind)
  find_code(sources ${name})
  add_objects(${name} ${kind} FOLDERS ${sources})
  add_tests(${name})
endfunction()

# The code beside a program's main.cpp, which tests of the folders that follow can call.
function(add_program_code name)
  find_code(sources ${name})
  add_objects(${name}_code engine TEST_HELPERS ${sources})
  add_tests(${name})
endfunction()

function(add_program name)
  get_property(folders GLOBAL PROPERTY FOLDERS)
  add_executable(${name})
  add_batches(${name} engine ${name}/main.cpp)
  target_link_libraries(${name} PRIVATE ${folders} ${name}_code)
endfunction()

function(add_benchmarks)
  get_property(folders GLOBAL PROPERTY FOLDERS)
  get_property(helpers GLOBAL PROPERTY TEST_HELPERS)
  find_sources(sources benchmark/*.cpp)
  foreach(folder ${folders})
    find_sources(found ${folder}/*_bench.cpp)
    list(APPEND sources ${found})
  endforeach()
  add_executable(benchmarks EXCLUDE_FROM_ALL)
  add_batches(benchmarks engine ${sources})
  target_link_libraries(benchmarks PRIVATE ${folders} ${helpers} GTest::gtest)
endfunction()
