# Which third-party libraries each folder uses. Only the .cpp files of that folder see their headers.
find_package(PkgConfig REQUIRED)

# CMake caches what pkg-config has said, but an upgrade of the system may move headers and rename libraries.
get_cmake_property(kept CACHE_VARIABLES)
list(FILTER kept INCLUDE REGEX "^(__pkg_config_checked|pkgcfg_lib)_")
foreach(answer ${kept})
  unset(${answer} CACHE)
endforeach()

function(package target)  # package(target pkg-config-module ...)
  string(MAKE_C_IDENTIFIER pkg_${target} name)
  pkg_check_modules(${name} REQUIRED IMPORTED_TARGET ${ARGN})
  # The precompiled header is made without -pthread, which does nothing with today's C library.
  get_target_property(options PkgConfig::${name} INTERFACE_COMPILE_OPTIONS)
  if(options)
    list(REMOVE_ITEM options -pthread)
    set_target_properties(PkgConfig::${name} PROPERTIES INTERFACE_COMPILE_OPTIONS "${options}")
  endif()
  set_property(GLOBAL APPEND PROPERTY packages_of_${target} PkgConfig::${name})
endfunction()

# For packages that only a module uses: their flags apply to that folder alone, not to programs that link it.
function(private_package target)
  package(private_${target} ${ARGN})
endfunction()

# Debian 13 has a later version, under another name.
pkg_search_module(echo_canceller REQUIRED webrtc-audio-processing-1 webrtc-audio-processing)

package(base fmt icu-uc icu-i18n)
package(platform x11 xcb fontconfig xext xfixes xi xrandr xscrnsaver libsecret-1 libsodium sdbus-c++ libsystemd enchant-2 libpulse)
package(net libcurl openssl)
package(imaging libpng zlib libturbojpeg libwebp libwebpdemux librsvg-2.0 cairo)
package(media_files libavformat libavcodec libavutil libswscale libswresample)
package(drawcore freetype2 harfbuzz icu-uc icu-i18n fontconfig libpng zlib)
package(glpainter epoxy egl libpng)
package(shellglue sdl2 x11 xi xext xcursor wayland-client xkbcommon)
package(appshell sdl2 epoxy x11)
package(discord zlib)
private_package(platform libpipewire-0.3 xcb-shm xcb-composite xcb-damage xcb-xfixes xcb-randr)
private_package(voice opus openh264 ${echo_canceller_MODULE_NAME} libsodium libcrypto libturbojpeg libavcodec libavutil)
package(client libsodium liblz4 libpcre2-8)
package(bench simdjson)
set_property(GLOBAL APPEND PROPERTY packages_of_client date-tz)

# Which of our libraries uses which others: as in tools/check_includes.py, but only where linking is needed.
set(uses_platform base)
set(uses_net base)
set(uses_imaging base)
set(uses_media_files imaging base)
set(uses_drawcore base)
set(uses_glpainter drawcore base)
set(uses_toolkit glpainter drawcore base)
set(uses_shellglue toolkit platform imaging)
set(uses_appshell shellglue toolkit glpainter platform)
set(uses_discord net base)
set(uses_plindor discord base)
set(uses_voice net platform base)
