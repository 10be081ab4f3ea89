# cmake -D SOURCE=src -D ROOMS=rooms.txt -P arrows.cmake
# Each line of ROOMS is a room and all those that it may include. Fails when a file
# below SOURCE includes a header of another one.

cmake_minimum_required(VERSION 3.25)
file(STRINGS ${ROOMS} rows)
set(rooms "")
foreach(row ${rows})
  string(REPLACE " " ";" row "${row}")
  list(POP_FRONT row room)
  list(APPEND rooms ${room})
  set("may_${room}" ${room} ${row})
endforeach()

set(wrong 0)
foreach(room ${rooms})
  file(GLOB_RECURSE files ${SOURCE}/${room}/*.cpp ${SOURCE}/${room}/*.hpp)
  foreach(file ${files})
    file(STRINGS ${file} includes REGEX "^#include \"")
    foreach(include ${includes})
      string(REGEX REPLACE "^#include \"([^\"]*)/[^/\"]*\".*" "\\1" folder "${include}")
      while(folder AND NOT folder IN_LIST rooms)  # a folder within a room
        string(REGEX REPLACE "(^|/)[^/]+$" "" folder "${folder}")
      endwhile()
      if(folder AND NOT folder IN_LIST "may_${room}")
        message("${file}: ${include} — ${room} doesn't use ${folder}")
        math(EXPR wrong "${wrong} + 1")
      endif()
    endforeach()
  endforeach()
endforeach()
if(wrong)
  message(FATAL_ERROR "${wrong} includes go where no arrow goes; src/CMakeLists.txt lists the arrows.")
endif()
