# What many runs never need, with the libraries behind it: files of their own, loaded by base::load_module.
function(program_module name library table)
  add_library(talverno-${name} MODULE ${table})
  target_link_libraries(talverno-${name} PRIVATE ${library})
  set_target_properties(talverno-${name} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR})
  foreach(program ${ARGN} client_tests talverno gallery bench)
    if(TARGET ${program})
      add_dependencies(${program} talverno-${name})
    endif()
  endforeach()
endfunction()

program_module(svg imaging libs/imaging/svg_module.cpp imaging_tests)
program_module(lottie imaging libs/imaging/lottie_module.cpp imaging_tests)  # animated stickers
program_module(media media_files libs/media_files/module_table.cpp media_files_tests)  # videos and sounds
