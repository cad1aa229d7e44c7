# Debian packages that the client calls; scripts/build installs them.

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
pkg_check_modules(LIBS REQUIRED IMPORTED_TARGET
                  luajit liblz4 openssl zlib libcurl libzip pugixml simdjson libpcre2-8 fmt
                  freetype2 protobuf libisal)
find_library(LZO2 lzo2 REQUIRED)
find_library(WSLAY wslay REQUIRED)
find_library(ICU icuuc REQUIRED)
find_library(LUA_SOCKET liblua5.1-socket.a REQUIRED)
find_package(GTest REQUIRED)

add_library(dependencies INTERFACE)
target_link_libraries(dependencies INTERFACE ${LUA_SOCKET} PkgConfig::LIBS ${LZO2} ${ICU} ${WSLAY}
                      Threads::Threads ${CMAKE_DL_LIBS})
target_include_directories(dependencies SYSTEM INTERFACE /usr/include/stb)
target_include_directories(dependencies INTERFACE ${CMAKE_SOURCE_DIR})
