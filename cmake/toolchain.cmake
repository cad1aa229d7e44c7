# Compiler, linker and sanitizer settings shared by every target.

set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/scripts/compile)
find_program(CCACHE ccache)
if(CCACHE)
  list(APPEND CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})  # scripts/build sets it up
endif()

# With this compiler GNU ld can't link templates that leave room at their entries (folders.cmake).
find_program(MOLD mold REQUIRED)
add_link_options(-B/usr/libexec/mold)

set(SANITIZE "" CACHE STRING "address, undefined, thread, or empty")
if(SANITIZE)
  # With sanitizers g++ warns of uninitialized values that are none.
  add_compile_options(-fsanitize=${SANITIZE} -fno-omit-frame-pointer -O1 -g1
                      -Wno-maybe-uninitialized)
  add_link_options(-fsanitize=${SANITIZE})
  if(SANITIZE MATCHES undefined)
    add_compile_options(-fno-sanitize-recover=undefined)
  endif()
endif()

# Battle results depend on float arithmetic that is the same on every build: no contraction.
add_compile_options(-Wall -Wextra -Wno-pmf-conversions -ffp-contract=off
                    -ffile-prefix-map=${CMAKE_SOURCE_DIR}/= -fdiagnostics-color=auto)
add_link_options(-rdynamic)
