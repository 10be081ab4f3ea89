# Digests of all that players must share to meet online: the parts of vehicles, the maps,
# and the rules of battle. They come out of the sources, so nobody can forget to renew them.

set(signed_PARTS src/vehicle src/kernels assets/vehicles assets/external_armor assets/reactive_armor
                 tools/makers/kit tools/makers/models)
set(signed_MAPS src/ground src/world src/maps tools/makers/field tools/makers/town tools/makers/city)
set(signed_RULES src/ballistics src/combat src/battle src/online)

if(CMAKE_SCRIPT_MODE_FILE)  # run at build time: cmake -D FOLDER=… -D OUTPUT=… -P content_signature.cmake
  set(constants "")
  foreach(subject PARTS MAPS RULES)
    set(patterns ${signed_${subject}})
    list(TRANSFORM patterns PREPEND ${FOLDER}/)
    list(TRANSFORM patterns APPEND "/*")
    file(GLOB_RECURSE files RELATIVE ${FOLDER} ${patterns})
    set(digests "")
    foreach(file ${files})
      file(SHA256 ${FOLDER}/${file} digest)
      string(APPEND digests "${file} ${digest}\n")
    endforeach()
    string(SHA256 digest "${digests}")
    string(APPEND constants "const char* const ${subject} = \"${digest}\";\n")
  endforeach()
  file(WRITE ${OUTPUT} "#include \"online/protocol/content_signature.hpp\"

namespace tess::ContentSignature {

${constants}
}  // namespace tess::ContentSignature
")
  return()
endif()

function(tessmark_content_signature target)
  set(patterns ${signed_PARTS} ${signed_MAPS} ${signed_RULES})
  list(TRANSFORM patterns PREPEND ${CMAKE_SOURCE_DIR}/)
  list(TRANSFORM patterns APPEND "/*")
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${patterns})
  set(output ${CMAKE_BINARY_DIR}/content_signature.cpp)
  set(script ${CMAKE_SOURCE_DIR}/cmake/content_signature.cmake)
  add_custom_command(
    OUTPUT ${output}
    COMMAND ${CMAKE_COMMAND} -D FOLDER=${CMAKE_SOURCE_DIR} -D OUTPUT=${output} -P ${script}
    DEPENDS ${files} ${script}
    COMMENT "Signing the game's contents")
  target_sources(${target} PRIVATE ${output})
endfunction()
