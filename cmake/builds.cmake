# One source, four builds (see primitives/core/build.h). Every source of the library is named in one of these calls:
#
#   add_builds(files...)                      compiled for Sse2, Ssse3, Sse41 and Avx
#   add_builds(files... BUILDS Sse2 Plain)    compiled for the builds named
#   add_once(files...)                        compiled once, for any x86-64 processor

set(flags_Sse2 -msse2)
set(flags_Ssse3 -mssse3)
set(flags_Ssse3b -mssse3)
set(flags_Sse41 -msse4.1)
set(flags_Avx -mavx)
set(flags_Plain -msse2)

function(add_object_library name)
  add_library(${name} OBJECT ${PROJECT_SOURCE_DIR}/primitives/core/build.h)
  set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX)
  target_compile_options(${name} PRIVATE -fno-exceptions ${ARGN})
endfunction()

foreach(build Sse2 Ssse3 Ssse3b Sse41 Avx Plain)
  add_object_library(build_${build} ${flags_${build}} -DBUILD=${build})
  list(APPEND per_build_objects $<TARGET_OBJECTS:build_${build}>)
endforeach()
add_object_library(once)
set(all_objects $<TARGET_OBJECTS:once> ${per_build_objects})

function(add_builds)
  cmake_parse_arguments(PARSE_ARGV 0 arg "" "" BUILDS)
  if(NOT arg_BUILDS)
    set(arg_BUILDS Sse2 Ssse3 Sse41 Avx)
  endif()
  foreach(build ${arg_BUILDS})
    target_sources(build_${build} PRIVATE ${arg_UNPARSED_ARGUMENTS})
  endforeach()
endfunction()

function(add_once)
  target_sources(once PRIVATE ${ARGN})
endfunction()
