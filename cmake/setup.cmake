# The installation. `cmake --install build --prefix FOLDER` lays it out, and the target `installer` packs the same into
# one file for a release, with its checksum. libs/platform/installation.h tells the layout.
set(RELEASE_REPOSITORY "" CACHE STRING "OWNER/NAME on GitHub, whose releases update an installed client; empty: none do")
set(installed talverno.files)

set_target_properties(uninstaller PROPERTIES OUTPUT_NAME talverno-uninstall)
get_property(modules GLOBAL PROPERTY modules)
get_property(helpers GLOBAL PROPERTY helper_programs)
install(TARGETS talverno uninstaller ${helpers} ${modules} DESTINATION ${installed})
install(CODE [[
  foreach(program talverno talverno-uninstall)
    file(CREATE_LINK talverno.files/${program} $ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/${program} SYMBOLIC)
  endforeach()
]])
install(DIRECTORY ${CMAKE_BINARY_DIR}/icons DESTINATION ${installed})

set(site ${CMAKE_BINARY_DIR}/release-site.json)
file(CONFIGURE OUTPUT ${site} CONTENT
  [[{"api": "https://api.github.com", "web": "https://github.com", "repository": "${RELEASE_REPOSITORY}"}]])
install(FILES ${site} DESTINATION ${installed})

# The licence of every package of which the programs carry something.
get_property(origins GLOBAL PROPERTY carried_from)
list(APPEND origins "npm's emojibase-data" "npm's @jitsi/rnnoise-wasm")
list(REMOVE_DUPLICATES origins)
foreach(origin ${origins})
  if(origin MATCHES "^npm's (.+)")
    file(GLOB notice ${CMAKE_BINARY_DIR}/npm/node_modules/${CMAKE_MATCH_1}/LICENSE*)
    string(REGEX REPLACE "^npm's @?" "" origin ${origin})
    string(REPLACE / - origin ${origin})
  elseif(origin MATCHES "^fonts-")
    set(notice /usr/share/doc/${origin}/copyright)
  else()
    continue()  # our own, made with that package's tool
  endif()
  install(FILES ${notice} DESTINATION ${installed}/licences RENAME ${origin}.txt)
endforeach()

file(STRINGS libs/platform/product.h version REGEX "VERSION")
string(REGEX MATCH "[0-9.]+" version "${version}")
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS libs/platform/product.h)
configure_file(apps/installer/install.sh install.sh @ONLY)
set(setup TalVernoSetup-${version}.run)
add_custom_command(OUTPUT ${setup}
  COMMAND ${CMAKE_COMMAND} --install . --prefix packed --strip > /dev/null
  COMMAND cp install.sh ${setup}.part
  COMMAND tar -c -I "gzip -1" -C packed/${installed} . >> ${setup}.part
  COMMAND install -m 755 ${setup}.part ${setup}
  COMMAND rm -r packed ${setup}.part
  COMMAND sha256sum ${setup} > ${setup}.sha256
  DEPENDS talverno uninstaller ${helpers} ${modules} ${site} ${CMAKE_BINARY_DIR}/install.sh
  COMMENT "Packing the installer"
  VERBATIM)
add_custom_target(installer ALL DEPENDS ${setup})
