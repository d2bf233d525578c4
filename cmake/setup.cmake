# The installation. `cmake --install build --prefix FOLDER` creates it, and the target `installer` packs the same into
# one file for a release, with its checksum. libs/platform/installation.h describes the layout.
set(RELEASE_REPOSITORY "" CACHE STRING "OWNER/NAME on GitHub, whose releases update an installed client; empty: none do")
file(STRINGS libs/platform/product.h version REGEX "VERSION")
string(REGEX MATCH "[0-9.]+" version "${version}")
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS libs/platform/product.h)
set(installed talverno.versions/${version})

set_target_properties(uninstaller PROPERTIES OUTPUT_NAME talverno-uninstall)
add_dependencies(client_tests uninstaller)
get_property(modules GLOBAL PROPERTY modules)
get_property(helpers GLOBAL PROPERTY helper_programs)

# Small libraries that ordinary desktops lack are installed beside the programs. The others are those of the system.
set(carried_libraries fmt mimalloc sdbus-c++ turbojpeg date-tz enchant-2 xcb-composite)
string(REPLACE ";" "|" names "${carried_libraries}")
string(REPLACE + "\\+" names "${names}")
# Also set in the build folder. CMake would pad the path with colons there, which make the loader search the current
# folder.
set_target_properties(talverno uninstaller ${helpers} ${modules} PROPERTIES
  INSTALL_RPATH $ORIGIN BUILD_WITH_INSTALL_RPATH ON)
install(TARGETS talverno uninstaller ${helpers} ${modules} RUNTIME_DEPENDENCY_SET needed DESTINATION ${installed})
install(RUNTIME_DEPENDENCY_SET needed DESTINATION ${installed}
  PRE_INCLUDE_REGEXES "^lib(${names})\\.so" PRE_EXCLUDE_REGEXES .)

install(CODE "
  set(folder \$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX})
  file(CREATE_LINK ${version} \${folder}/talverno.versions/current SYMBOLIC)
  foreach(program talverno talverno-uninstall)
    file(CREATE_LINK talverno.versions/current/\${program} \${folder}/\${program} SYMBOLIC)
  endforeach()
")
install(DIRECTORY ${CMAKE_BINARY_DIR}/icons DESTINATION ${installed})

set(site ${CMAKE_BINARY_DIR}/release-site.json)
file(CONFIGURE OUTPUT ${site} CONTENT
  [[{"api": "https://api.github.com", "web": "https://github.com", "repository": "${RELEASE_REPOSITORY}"}]])
install(FILES ${site} DESTINATION ${installed})

# The licence of every package from which the programs contain something.
get_property(origins GLOBAL PROPERTY carried_from)
list(APPEND origins "npm's emojibase-data" "npm's @jitsi/rnnoise-wasm" libfmt-dev libmimalloc-dev libsdbus-c++-dev
  libturbojpeg0-dev libhowardhinnant-date-dev libenchant-2-dev libxcb-composite0-dev)
list(REMOVE_DUPLICATES origins)
foreach(origin ${origins})
  if(origin MATCHES "^npm's (.+)")
    file(GLOB notice ${CMAKE_BINARY_DIR}/npm/node_modules/${CMAKE_MATCH_1}/LICENSE*)
    string(REGEX REPLACE "^npm's @?" "" origin ${origin})
    string(REPLACE / - origin ${origin})
  elseif(origin MATCHES "^fonts-|-dev$")
    set(notice /usr/share/doc/${origin}/copyright)
  else()
    continue()  # our own, made with that package's tool
  endif()
  install(FILES ${notice} DESTINATION ${installed}/licences RENAME ${origin}.txt)
endforeach()

file(STRINGS /etc/os-release system REGEX "^PRETTY_NAME=")
string(REGEX REPLACE "^PRETTY_NAME=|\"" "" system "${system}")
configure_file(apps/installer/install.sh install.sh @ONLY)
set(setup TalVernoSetup-${version}.run)
add_custom_command(OUTPUT ${setup}
  COMMAND ${CMAKE_COMMAND} --install . --prefix packed --strip > /dev/null
  COMMAND /usr/bin/python3 ${CMAKE_SOURCE_DIR}/apps/installer/list_packages.py packed/${installed}
    > packed/${installed}/packages.txt
  COMMAND cp install.sh ${setup}.part
  COMMAND tar -c -I "gzip -1" -C packed/${installed} . >> ${setup}.part
  COMMAND install -m 755 ${setup}.part ${setup}
  COMMAND rm -r packed ${setup}.part
  COMMAND sha256sum ${setup} > ${setup}.sha256
  # Removes the installers of other versions, since README.md starts "TalVernoSetup-*.run".
  COMMAND find . -maxdepth 1 -type f -name "TalVernoSetup-*" ! -name "${setup}*" -delete
  DEPENDS talverno uninstaller ${helpers} ${modules} ${site} ${CMAKE_BINARY_DIR}/install.sh
    apps/installer/list_packages.py
  COMMENT "Packing the installer"
  VERBATIM)
add_custom_target(installer DEPENDS ${setup})
