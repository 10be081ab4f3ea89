# A room is one folder of src/ built as one static library. It may use only the
# rooms and libraries named here: an include that goes up the house does not link.

# tessmark_room(engine/core USES glm::glm ...)  ->  library tm_engine_core
function(tessmark_room folder)
  cmake_parse_arguments(ROOM "" "" "USES" ${ARGN})
  string(REPLACE "/" "_" name "tm_${folder}")
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS
       ${CMAKE_SOURCE_DIR}/src/${folder}/*.cpp ${CMAKE_SOURCE_DIR}/src/${folder}/*.hpp)
  set(uses ${ROOM_USES})
  list(TRANSFORM uses REPLACE "^([a-z]+(/[a-z]+)*)$" "tm_\\1")
  list(TRANSFORM uses REPLACE "^(tm_[a-z]+)/([a-z]+)$" "\\1_\\2")
  if(sources MATCHES "\\.cpp")
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${name} PUBLIC ${uses})
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${name} INTERFACE ${uses})
  endif()
endfunction()

# tessmark_tests(engine/core)  ->  program test_engine_core from tests/engine/core/*.cpp,
# linked with that room and whatever else is named.
function(tessmark_tests folder)
  cmake_parse_arguments(ROOM "" "" "USES" ${ARGN})
  string(REPLACE "/" "_" room "${folder}")
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*_test.cpp)
  if(NOT sources)
    return()
  endif()
  add_executable(test_${room} ${sources})
  target_include_directories(test_${room} PRIVATE ${CMAKE_SOURCE_DIR}/tests)
  target_link_libraries(test_${room} PRIVATE tm_${room} ${ROOM_USES} GTest::gtest_main)
  target_compile_definitions(test_${room} PRIVATE TESSMARK_SOURCE_DIR="${CMAKE_SOURCE_DIR}")
  add_test(NAME ${folder} COMMAND test_${room})
  set_tests_properties(${folder} PROPERTIES TIMEOUT 600)
endfunction()

# tessmark_benchmarks(engine/core): program bench_engine_core, built on request only.
function(tessmark_benchmarks folder)
  cmake_parse_arguments(ROOM "" "" "USES" ${ARGN})
  string(REPLACE "/" "_" room "${folder}")
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*_bench.cpp)
  if(NOT sources)
    return()
  endif()
  add_executable(bench_${room} EXCLUDE_FROM_ALL ${sources})
  target_include_directories(bench_${room} PRIVATE ${CMAKE_SOURCE_DIR}/tests)
  target_link_libraries(bench_${room} PRIVATE tm_${room} ${ROOM_USES} benchmark::benchmark_main)
  target_compile_definitions(bench_${room} PRIVATE TESSMARK_SOURCE_DIR="${CMAKE_SOURCE_DIR}")
endfunction()
