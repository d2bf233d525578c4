# Web pages inside the window. Only the helper links GTK and WebKit, and it links nothing of the client.
package(web_view webkit2gtk-4.1 x11 xext)
get_property(packages GLOBAL PROPERTY packages_of_web_view)
sources(files ${CMAKE_SOURCE_DIR}/apps/web_view)
add_executable(talverno-web-view ${files})
target_include_directories(talverno-web-view PRIVATE ${CMAKE_SOURCE_DIR}/apps)
target_link_libraries(talverno-web-view platform ${packages})
add_dependencies(talverno talverno-web-view)
add_dependencies(client_tests talverno-web-view)
set_property(GLOBAL APPEND PROPERTY helper_programs talverno-web-view)

# The scripts that the client puts into those pages.
foreach(script captcha login_bridge player_bridge)
  carry(${script}_js ${CMAKE_SOURCE_DIR}/apps/client/resources/pages/${script}.js git)
endforeach()
