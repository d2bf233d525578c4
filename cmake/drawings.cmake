# Drawings that the first frame shows are converted to pictures here, since the SVG reader takes 8 MB of memory once it
# is used.
set(logo ${CMAKE_SOURCE_DIR}/apps/client/resources/drawings/logo.svg)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${logo})
execute_process(COMMAND rsvg-convert --width 128 --output ${CMAKE_BINARY_DIR}/logo.png ${logo} COMMAND_ERROR_IS_FATAL ANY)
carry(logo_png ${CMAKE_BINARY_DIR}/logo.png librsvg2-bin)

# The program's icon, in the sizes that desktops ask for.
set(icon ${CMAKE_SOURCE_DIR}/apps/client/resources/drawings/icon.svg)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${icon})
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/icons)
foreach(size 16 24 32 48 64 128 256)
  set(picture ${CMAKE_BINARY_DIR}/icons/${size}.png)
  if(${icon} IS_NEWER_THAN ${picture} OR ${logo} IS_NEWER_THAN ${picture})
    execute_process(COMMAND rsvg-convert --width ${size} --output ${picture} ${icon} COMMAND_ERROR_IS_FATAL ANY)
  endif()
endforeach()
carry(icon_png ${CMAKE_BINARY_DIR}/icons/64.png librsvg2-bin)

set(avatars ${CMAKE_SOURCE_DIR}/apps/client/resources/drawings/sample_avatars.svg)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${avatars})
execute_process(COMMAND rsvg-convert --output ${CMAKE_BINARY_DIR}/sample_avatars.png ${avatars} COMMAND_ERROR_IS_FATAL ANY)
carry(sample_avatars_png ${CMAKE_BINARY_DIR}/sample_avatars.png librsvg2-bin)

carry(tag_badges ${CMAKE_SOURCE_DIR}/apps/client/resources/tag_badges.txt "the repository")

foreach(name level1 level2 level3 video tag roles packs link)
  carry(boosts_${name} ${CMAKE_SOURCE_DIR}/apps/client/resources/drawings/boosts/${name}.svg "the repository")
endforeach()
