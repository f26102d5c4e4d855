# Generates a header and a source of plain structures from each .proto file of client and server.
# client/protocol/messages/login.proto becomes generated/client/protocol/messages/login.hpp and login.cpp.
add_executable(protocol_generator tools/protocol/main.cpp)
target_compile_options(protocol_generator PRIVATE -O0 -fno-sanitize=all)
target_link_options(protocol_generator PRIVATE -fno-sanitize=all)
target_link_libraries(protocol_generator PRIVATE protoc protobuf)

file(GLOB_RECURSE protocols RELATIVE ${CMAKE_SOURCE_DIR} CONFIGURE_DEPENDS client/*.proto server/*.proto)
set(generated ${CMAKE_BINARY_DIR}/generated)
file(MAKE_DIRECTORY ${generated})
# Passes paths relative to the build folder, since the project's path may have spaces.
# protoc does not escape spaces in dependency files.
file(RELATIVE_PATH up ${CMAKE_BINARY_DIR} ${CMAKE_SOURCE_DIR})
string(REGEX REPLACE "/$" "" up ${up})
set(headers)
foreach(protocol ${protocols})
  string(REGEX REPLACE "\\.proto$" "" base ${generated}/${protocol})
  add_custom_command(
    OUTPUT ${base}.cpp ${base}.hpp
    COMMAND ${CMAKE_SOURCE_DIR}/cmake/make_structures ${base}
            protoc --plugin=protoc-gen-structures=$<TARGET_FILE:protocol_generator> --structures_out=generated
            --dependency_out=${base}.d -I${up} ${up}/${protocol}
    DEPENDS protocol_generator ${protocol}
    DEPFILE ${base}.d
    COMMENT "Making structures of ${protocol}" VERBATIM)
  if(protocol MATCHES "^server/")
    target_sources(server PRIVATE ${base}.cpp)
  else()
    target_sources(ground PRIVATE ${base}.cpp)
  endif()
  set_source_files_properties(${base}.cpp PROPERTIES COMPILE_OPTIONS -g0) # only tables, no code to debug
  list(APPEND headers ${base}.hpp)
endforeach()
add_custom_target(protocol_headers DEPENDS ${headers})
foreach(floor ground client server building journey live client_test_sources bench_sources)
  add_dependencies(${floor} protocol_headers)
endforeach()
