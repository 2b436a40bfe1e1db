# clang, unless the call of cmake, or CC and CXX in the environment, name a release of it.
if(NOT CMAKE_C_COMPILER AND NOT "$ENV{CC}" MATCHES clang)
  set(CMAKE_C_COMPILER clang)
endif()
if(NOT CMAKE_CXX_COMPILER AND NOT "$ENV{CXX}" MATCHES clang)
  set(CMAKE_CXX_COMPILER clang++)
endif()
