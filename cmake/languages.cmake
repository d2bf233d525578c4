# The translations of the interface, packed into the program.
set(packed ${CMAKE_BINARY_DIR}/generated/packed_languages.cpp)
file(GLOB_RECURSE texts CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/apps/client/resources/languages/*.txt)
add_custom_command(OUTPUT ${packed}
  COMMAND /usr/bin/python3 ${CMAKE_SOURCE_DIR}/tools/pack_languages.py pack ${packed}
  DEPENDS ${CMAKE_SOURCE_DIR}/tools/pack_languages.py ${texts}
  COMMENT "Packing languages"
  VERBATIM)
target_sources(client PRIVATE ${packed})
