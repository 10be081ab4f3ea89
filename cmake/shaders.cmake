# Puts the text of every shader below src/ into the program, named by its path:
# src/range/tracer.glsl -> "range/tracer".

if(CMAKE_SCRIPT_MODE_FILE)  # run at build time: cmake -D FOLDER=… -D OUTPUT=… -P shaders.cmake
  file(GLOB_RECURSE files RELATIVE ${FOLDER} ${FOLDER}/*.glsl)
  set(table "")
  foreach(file ${files})
    file(READ ${FOLDER}/${file} text)
    string(REGEX REPLACE "\\.glsl$" "" name "${file}")
    string(APPEND table "    {\"${name}\", R\"glsl(${text})glsl\"},\n")
  endforeach()
  file(WRITE ${OUTPUT} "#include \"engine/render/drawing/shader_sources.hpp\"

namespace tess::drawing {

namespace {
struct Source {
  std::string_view name, text;
};
constexpr Source SOURCES[] = {
${table}};
}  // namespace

std::string_view shader_source(std::string_view name) {
  for (auto& source : SOURCES)
    if (source.name == name) return source.text;
  return {};
}

}  // namespace tess::drawing
")
  return()
endif()

function(tessmark_embed_shaders target)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/*.glsl)
  set(output ${CMAKE_BINARY_DIR}/shader_sources.cpp)
  set(script ${CMAKE_SOURCE_DIR}/cmake/shaders.cmake)
  add_custom_command(
    OUTPUT ${output}
    COMMAND ${CMAKE_COMMAND} -D FOLDER=${CMAKE_SOURCE_DIR}/src -D OUTPUT=${output} -P ${script}
    DEPENDS ${files} ${script}
    COMMENT "Embedding shaders")
  target_sources(${target} PRIVATE ${output})
endfunction()
