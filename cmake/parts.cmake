# The client's base folders are a separate library, so that the other folders can precompile their headers.
set(ground client/config client/core client/net client/protocol client/resources client/ui)
floor(ground FOLDERS ${ground})
floor(client FOLDERS client EXCEPT ${ground})
floor(server FOLDERS server)
floor(building FOLDERS tools/art tools/build tools/bundles tools/gallery tools/models tools/scripts tools/tables tools/world)
floor(journey FOLDERS tools/journey)
floor(live FOLDERS tools/live)
foreach(floor ground building journey live)
  target_precompile_headers(${floor} REUSE_FROM engine)
endforeach()
target_precompile_headers(client PRIVATE "<engine/common.hpp>" "<client/common.hpp>")
# Tests do not optimise these sources: they are many, and take little of the running time.
target_compile_options(client PRIVATE ${FEATURE_OPTIONS})
target_precompile_headers(server PRIVATE "<server/common.hpp>")

set_source_files_properties(tools/art/svg.cpp tools/art/fonts.cpp PROPERTIES INCLUDE_DIRECTORIES "${ART_INCLUDE_DIRS}")

# Always optimised: the builder encrypts the whole package, which would otherwise take most of a test build.
set_source_files_properties(engine/data/rc4.cpp PROPERTIES COMPILE_OPTIONS "-O2;-fno-sanitize=all" SKIP_PRECOMPILE_HEADERS ON)

# Test programs: one for the engine, one for all other code. They also link the libraries that the game loads
# on first use. Loaded late, such a library could get the addresses of the unloaded graphics driver, and the
# driver's leaks would be reported under the library's name (tests/sanitizer.cpp).
floor(engine_test_sources FOLDERS tests/engine)
floor(client_test_sources FOLDERS tests/client tests/server tests/tools tests/journeys)
program(engine_tests FLOORS engine engine_test_sources LIBRARIES GTest::gtest GTest::gtest_main cpp-httplib ${late})
program(client_tests FLOORS engine ground client server building journey live client_test_sources LIBRARIES GTest::gtest GTest::gtest_main
  protobuf # reference for the tests of our message encoding
  ${late})
foreach(tests engine_test_sources client_test_sources)
  target_sources(${tests} PRIVATE tests/errors.cpp tests/sanitizer.cpp)
  target_link_libraries(${tests} PUBLIC GTest::gtest)
endforeach()
target_precompile_headers(engine_test_sources REUSE_FROM engine)
target_precompile_headers(client_test_sources PRIVATE "<server/common.hpp>" "<client/common.hpp>"
  "<client/model/player/role_manager.hpp>" "<server/http/http_server.hpp>" "<gtest/gtest.h>")
target_compile_options(client_test_sources PRIVATE -O0) # tests spend little time in their own code

# Tests write to a folder of this build, since other users of the machine may run the same tests.
enable_testing()
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/scratch)
foreach(tests engine_tests client_tests)
  file(GENERATE OUTPUT ${tests}.cmake CONTENT "set(program [[$<TARGET_FILE:${tests}>]])
set(root [[${CMAKE_SOURCE_DIR}]])
set(scratch [[${CMAKE_BINARY_DIR}/scratch/]])
include([[${CMAKE_SOURCE_DIR}/cmake/suites.cmake]])
")
  set_property(DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${CMAKE_BINARY_DIR}/${tests}.cmake)
endforeach()

program(content_builder FLOORS engine ground client building SOURCES tools/build/main.cpp)
program(view FLOORS engine SOURCES tools/view/main.cpp)
program(gallery FLOORS engine ground client server journey live SOURCES tools/gallery/main.cpp tools/gallery/parts.cpp tools/gallery/jukebox.cpp tools/build/build.cpp)
program(tour FLOORS engine ground client server journey live SOURCES tools/tour/main.cpp)
add_test(NAME Tour COMMAND tour "" WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
# Other tests check for leaks.
set_tests_properties(Tour PROPERTIES COST 10000 ENVIRONMENT ASAN_OPTIONS=detect_leaks=0)

# Tests, gallery and game read the built content; each build brings it up to date.
get_filename_component(preset ${CMAKE_BINARY_DIR} NAME)
set(stamp ${CMAKE_SOURCE_DIR}/build/content/${preset}.stamp)
add_custom_command(OUTPUT ${stamp} DEPFILE ${stamp}.d DEPENDS content_builder
  COMMAND cmake/build_content $<TARGET_FILE:content_builder> ${stamp} ${CMAKE_BINARY_DIR}/content.log
  WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} COMMENT "Building the content" VERBATIM)
add_custom_target(content ALL DEPENDS ${stamp})

floor(bench_sources FOLDERS benchmarks)
target_precompile_headers(bench_sources REUSE_FROM engine)
program(benchmarks FLOORS engine ground client server building journey live bench_sources)

include(cmake/protocol.cmake)
include(cmake/start_texts.cmake)
include(cmake/game_version.cmake)

# Cipher key of installed archives, and of connections at first. Client, server and content tools share it.
set(BUILT_IN_KEY "jingle8b" CACHE STRING "Eight characters")
set_source_files_properties(client/core/rc4.cpp PROPERTIES COMPILE_DEFINITIONS "BUILT_IN_KEY=\"${BUILT_IN_KEY}\"")

program(game FLOORS engine ground client journey SOURCES tools/game/main.cpp)
program(wardrobe FLOORS engine ground client SOURCES tools/wardrobe/main.cpp)
program(tutorials FLOORS engine ground client server journey live SOURCES tools/tutorials/main.cpp tools/build/build.cpp)
program(recordings FLOORS engine ground client server journey live SOURCES tools/recordings/main.cpp tools/build/build.cpp)
program(game_server FLOORS engine ground client server SOURCES tools/server/main.cpp)
add_dependencies(game_server protocol_headers)

# Tests of code that several threads use, for the preset `threads`. Builds only that code, not the whole game.
floor(thread_test_sources FOLDERS engine/base engine/script engine/objects engine/assets engine/data engine/device engine/http engine/sound
  tests/threads)
get_target_property(sources thread_test_sources SOURCES)
list(FILTER sources EXCLUDE REGEX "/engine_calls\\.cpp$") # refers to the rest of the engine
file(GLOB reading tests/threads/*.cpp)
while(reading) # adds the client sources whose headers the tests include, directly or indirectly
  list(POP_FRONT reading file)
  file(STRINGS ${file} headers REGEX "^#include \"client/")
  list(TRANSFORM headers REPLACE "#include \"(.*)\".*" "${CMAKE_SOURCE_DIR}/\\1")
  foreach(header ${headers})
    string(REGEX REPLACE "hpp$" "cpp" source ${header})
    if(EXISTS ${header} AND NOT header IN_LIST seen)
      list(APPEND reading ${header})
      list(APPEND seen ${header})
      if(EXISTS ${source})
        list(APPEND sources ${source})
      endif()
    endif()
  endforeach()
endwhile()
set_target_properties(thread_test_sources PROPERTIES SOURCES "${sources}")
target_sources(thread_test_sources PRIVATE engine/graphics/picture.cpp engine/graphics/picture_head.cpp engine/graphics/jpeg.cpp)
target_precompile_headers(thread_test_sources PRIVATE "<engine/common.hpp>")
program(thread_tests FLOORS thread_test_sources LIBRARIES GTest::gtest GTest::gtest_main)
set_target_properties(thread_test_sources thread_tests PROPERTIES EXCLUDE_FROM_ALL TRUE)
