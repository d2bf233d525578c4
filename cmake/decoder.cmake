# The helper program that decodes pictures. It contains only the decoders of the client.
sources(files ${CMAKE_SOURCE_DIR}/apps/decoder)
add_executable(talverno-decoder ${files})
target_include_directories(talverno-decoder PRIVATE ${CMAKE_SOURCE_DIR}/apps)
target_link_libraries(talverno-decoder client)
target_link_options(talverno-decoder PRIVATE -fuse-ld=bfd)  # mold would take nearly all of the client along
foreach(program talverno client_tests)
  add_dependencies(${program} talverno-decoder)
endforeach()
set_property(GLOBAL APPEND PROPERTY helper_programs talverno-decoder)

test_program(decoder base ${CMAKE_SOURCE_DIR}/apps/decoder)
target_sources(decoder_tests PRIVATE ${CMAKE_SOURCE_DIR}/apps/decoder/sandbox.cpp)
target_include_directories(decoder_tests PRIVATE ${CMAKE_SOURCE_DIR}/apps)
add_test(NAME decoder COMMAND decoder_tests)
