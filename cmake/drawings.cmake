# What is on the screen from the first frame on becomes a picture here: the SVG reader costs the client 8 MB once used.
set(logo ${CMAKE_SOURCE_DIR}/apps/client/resources/drawings/logo.svg)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${logo})
execute_process(COMMAND rsvg-convert --width 128 --output ${CMAKE_BINARY_DIR}/logo.png ${logo} COMMAND_ERROR_IS_FATAL ANY)
carry(logo_png ${CMAKE_BINARY_DIR}/logo.png librsvg2-bin)

# The readers of SVG and of animated stickers, with the libraries behind them: loaded when first needed.
add_library(talverno-drawings MODULE ${CMAKE_SOURCE_DIR}/libs/imaging/drawings_module.cpp)
target_link_libraries(talverno-drawings PRIVATE imaging)
set_target_properties(talverno-drawings PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR} CXX_VISIBILITY_PRESET hidden)
foreach(program imaging_tests client_tests talverno gallery)
  if(TARGET ${program})
    add_dependencies(${program} talverno-drawings)
  endif()
endforeach()
