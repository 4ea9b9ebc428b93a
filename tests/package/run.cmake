# Installs the library into an empty folder, then builds and runs applications there: a small one,
# and the first program of the README as a new user would.
function(run)
  execute_process(COMMAND ${ARGV} COMMAND_ERROR_IS_FATAL ANY)
endfunction()

file(REMOVE_RECURSE ${WORK_DIR})
run(${CMAKE_COMMAND} --install ${BUILD_DIR} --prefix ${WORK_DIR}/installed)
set(settings -G ${GENERATOR} -DCMAKE_CXX_COMPILER=${COMPILER} -DCMAKE_CXX_FLAGS=${FLAGS}
             -DCMAKE_PREFIX_PATH=${WORK_DIR}/installed)
run(${CMAKE_COMMAND} -S ${SOURCE_DIR}/tests/package -B ${WORK_DIR}/build ${settings})
run(${CMAKE_COMMAND} --build ${WORK_DIR}/build)
run(${EMULATOR} ${WORK_DIR}/build/application)

file(READ ${SOURCE_DIR}/README.md readme)
foreach(block "cpp;first.cpp" "cmake;CMakeLists.txt")
  list(GET block 0 language)
  list(GET block 1 name)
  string(REGEX MATCH "```${language}\n([^`]*)```" found "${readme}")
  file(WRITE ${WORK_DIR}/first/${name} "${CMAKE_MATCH_1}")
endforeach()
run(${CMAKE_COMMAND} -S ${WORK_DIR}/first -B ${WORK_DIR}/first/build ${settings})
run(${CMAKE_COMMAND} --build ${WORK_DIR}/first/build)
set(ENV{KPL_PATH} ${WORK_DIR}/installed/share/IdrelFace/models)
run(${EMULATOR} ${WORK_DIR}/first/build/first ${SOURCE_DIR}/examples/pictures/group.pgm)

# This source doesn't compile when the parent's -ffast-math reaches it.
run(${CMAKE_COMMAND} -S ${SOURCE_DIR}/tests/package/parent -B ${WORK_DIR}/parent ${settings}
    -DCMAKE_EXPORT_COMPILE_COMMANDS=ON)
file(READ ${WORK_DIR}/parent/compile_commands.json commands)
string(REGEX MATCH "\"command\": \"([^\"]*/tensor/int_points.cpp)\"" found "${commands}")
separate_arguments(command UNIX_COMMAND "${CMAKE_MATCH_1}")
run(${command} -fsyntax-only WORKING_DIRECTORY ${WORK_DIR}/parent)
