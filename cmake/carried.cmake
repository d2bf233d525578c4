# Files inside the program: carry(NAME FILE PACKAGE) makes the symbol carried_NAME (libs/base/carried.h). A program only
# contains the files that it uses.
add_library(carried STATIC)
set_target_properties(carried PROPERTIES LINKER_LANGUAGE C)
target_link_libraries(base INTERFACE carried)
# Calls the assembler directly, which takes a twentieth of the time that it takes through the compiler.
set(CMAKE_ASM_COMPILE_OBJECT "as --MD <DEP_FILE> -o <OBJECT> <SOURCE>")

function(carry name file package)
  if(NOT EXISTS ${file})
    message(FATAL_ERROR "${file} is missing. It comes with ${package}: run tools/setup.")
  endif()
  set_property(GLOBAL APPEND PROPERTY carried_from ${package})
  set(source ${CMAKE_BINARY_DIR}/carried/${name}.S)
  file(CONFIGURE OUTPUT ${source} @ONLY CONTENT [[
.section .rodata
1: .incbin "@file@"
2:
.section .data.rel.ro, "aw"
.balign 8
.globl carried_@name@
carried_@name@: .quad 1b, 2b - 1b
.section .note.GNU-stack, "", @progbits
]])
  set_source_files_properties(${source} PROPERTIES OBJECT_DEPENDS ${file})
  target_sources(carried PRIVATE ${source})
endfunction()
