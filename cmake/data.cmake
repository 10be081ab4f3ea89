# Game data that is made, not written: makers write into build/<preset>/data/assets,
# and run again only when they or their inputs change.

set(TESSMARK_DATA ${CMAKE_BINARY_DIR}/data)
add_custom_target(data ALL)

# tessmark_data(name OUTPUTS assets/a.png … COMMAND maker args … [DEPENDS files …])
# The command runs in the data folder, so it names its outputs as the game does.
function(tessmark_data name)
  cmake_parse_arguments(DATA "" "" "OUTPUTS;COMMAND;DEPENDS" ${ARGN})
  set(stamp ${CMAKE_BINARY_DIR}/stamps/${name})
  set(byproducts ${DATA_OUTPUTS})
  list(TRANSFORM byproducts PREPEND ${TESSMARK_DATA}/)
  file(MAKE_DIRECTORY ${TESSMARK_DATA}/assets ${CMAKE_BINARY_DIR}/stamps)
  add_custom_command(
    OUTPUT ${stamp}
    BYPRODUCTS ${byproducts}
    COMMAND ${DATA_COMMAND}
    COMMAND ${CMAKE_COMMAND} -E touch ${stamp}
    DEPENDS ${DATA_DEPENDS}
    WORKING_DIRECTORY ${TESSMARK_DATA}
    COMMENT "Making ${name}"
    VERBATIM)
  if(NOT EXISTS ${stamp})
    set_property(GLOBAL PROPERTY "data missing" ON)
  endif()
  add_custom_target(data_${name} DEPENDS ${stamp})
  add_dependencies(data data_${name})
endfunction()
