# What is on the screen from the first frame on becomes a picture here: the SVG reader costs the client 8 MB once used.
set(logo ${CMAKE_SOURCE_DIR}/apps/client/resources/drawings/logo.svg)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${logo})
execute_process(COMMAND rsvg-convert --width 128 --output ${CMAKE_BINARY_DIR}/logo.png ${logo} COMMAND_ERROR_IS_FATAL ANY)
carry(logo_png ${CMAKE_BINARY_DIR}/logo.png librsvg2-bin)
