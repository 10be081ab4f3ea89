# A room is one folder of src/ built as one static library. It may use only the
# rooms and libraries named here; the test "arrows" finds includes that don't.
# Folders within it that were named before are rooms of their own.

# tessmark_room(engine/core USES glm::glm ...)  ->  library tm_engine_core
function(tessmark_room folder)
  cmake_parse_arguments(ROOM "" "" "USES" ${ARGN})
  string(REPLACE "/" "_" name "tm_${folder}")
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS
       ${CMAKE_SOURCE_DIR}/src/${folder}/*.cpp ${CMAKE_SOURCE_DIR}/src/${folder}/*.hpp)
  get_property(rooms GLOBAL PROPERTY "room names")
  foreach(room ${rooms})
    list(FILTER sources EXCLUDE REGEX "^${CMAKE_SOURCE_DIR}/src/${room}/")
  endforeach()
  set(uses "")
  foreach(used ${ROOM_USES})
    if(used IN_LIST rooms)
      string(REPLACE "/" "_" used "tm_${used}")
    endif()
    list(APPEND uses ${used})
  endforeach()
  if(sources MATCHES "\\.cpp")
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${name} PUBLIC ${uses})
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${name} INTERFACE ${uses})
  endif()

  # What its files may include: itself, what it names, and what those may include.
  set(may ${folder})
  foreach(used ${ROOM_USES})
    get_property(more GLOBAL PROPERTY "room ${used}")
    list(APPEND may ${more})
  endforeach()
  list(REMOVE_DUPLICATES may)
  set_property(GLOBAL PROPERTY "room ${folder}" ${may})
  set_property(GLOBAL APPEND PROPERTY "room names" ${folder})
  string(REPLACE ";" " " may "${may}")
  set_property(GLOBAL APPEND PROPERTY rooms "${may}")
endfunction()

# The test "arrows": no file includes a header of a room that its own room doesn't use.
function(tessmark_check_arrows)
  get_property(rooms GLOBAL PROPERTY rooms)
  string(REPLACE ";" "\n" rooms "${rooms}")
  file(WRITE ${CMAKE_BINARY_DIR}/rooms.txt "${rooms}\n")
  add_test(NAME arrows COMMAND ${CMAKE_COMMAND} -D SOURCE=${CMAKE_SOURCE_DIR}/src
           -D ROOMS=${CMAKE_BINARY_DIR}/rooms.txt -P ${CMAKE_SOURCE_DIR}/cmake/arrows.cmake)
endfunction()

function(tessmark_check_format)
  add_test(NAME format COMMAND ${CMAKE_SOURCE_DIR}/tools/check_format.sh)
endfunction()

# tessmark_tests(engine/core): programs from tests/engine/core, linked with that room:
# test_engine_core from *_test.cpp, and bench_engine_core from *_bench.cpp, which is
# built on request only. WITH names a room above whose help the tests need. While some
# of the game's data has never been made, tests that may read it have it made first.
# Those of the LONG_ROOMS run in several processes side by side, before all others: each is a
# test by itself ("main 2"), and ctest runs them whenever it is asked for their room's ("main").
function(tessmark_tests folder)
  set(processes 6)  # the longest room takes up to 1 GB in each
  set(longest_run 1800)  # seconds, with sanitizers on a busy machine; what takes longer hangs
  cmake_parse_arguments(TESTS "" "WITH" "" ${ARGN})
  string(REPLACE "/" "_" room "${folder}")
  string(REPLACE "/" "_" with "${TESTS_WITH}")
  get_property(may GLOBAL PROPERTY "room ${folder}")
  get_property(data_missing GLOBAL PROPERTY "data missing")
  foreach(kind test bench)
    file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*_${kind}.cpp)
    if(NOT sources)
      continue()
    endif()
    set(program ${kind}_${room})
    add_executable(${program} ${sources})
    target_include_directories(${program} PRIVATE ${CMAKE_SOURCE_DIR}/tests)
    target_link_libraries(${program} PRIVATE tm_${room})
    if(with)
      target_link_libraries(${program} PRIVATE tm_${with})
    endif()
    if(data_missing AND vehicle/design IN_LIST may)
      add_dependencies(${program} data)
    endif()
    if(kind STREQUAL test)
      target_link_libraries(${program} PRIVATE GTest::gtest_main)
      if(folder IN_LIST LONG_ROOMS)
        foreach(number RANGE 1 ${processes})
          math(EXPR index "${number} - 1")
          add_test(NAME "${folder} ${number}" COMMAND ${program})
          set_tests_properties("${folder} ${number}" PROPERTIES TIMEOUT ${longest_run} FIXTURES_SETUP ${folder}
                               ENVIRONMENT "GTEST_TOTAL_SHARDS=${processes};GTEST_SHARD_INDEX=${index}")
        endforeach()
        add_test(NAME ${folder} COMMAND ${CMAKE_COMMAND} -E true)
        set_tests_properties(${folder} PROPERTIES FIXTURES_REQUIRED ${folder})
      else()
        add_test(NAME ${folder} COMMAND ${program})
        set_tests_properties(${folder} PROPERTIES TIMEOUT ${longest_run})
      endif()
    else()
      target_link_libraries(${program} PRIVATE benchmark::benchmark_main GTest::gtest)  # their fixtures check
      set_target_properties(${program} PROPERTIES EXCLUDE_FROM_ALL ON)
    endif()
  endforeach()
endfunction()
