# Generates the version by which clients check that a server matches (client/core/game_version.hpp).
execute_process(COMMAND cmake/game_version WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} OUTPUT_VARIABLE version
  OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
string(REGEX REPLACE "(.*) (.*)" "#define GAME_DIGEST \"\\1\"\n#define GAME_DATE \\2\n" version "${version}")
file(CONFIGURE OUTPUT generated/client/core/game_version.inc @ONLY CONTENT "${version}")
