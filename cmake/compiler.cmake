# Flags, compiler cache, precompiled header, linker.
set(flags -fPIC -Wall -Wextra -Werror -Wno-missing-designated-field-initializers -fdebug-compilation-dir=. -fno-omit-frame-pointer
  -D_GLIBCXX_ASSERTIONS)
if(SANITIZE)
  list(APPEND flags -fsanitize=address,undefined,fuzzer-no-link -fno-sanitize-recover=undefined)
elseif(SANITIZE_THREADS)
  list(APPEND flags -fsanitize=thread)
else()
  # A write past a buffer's end ends the program, and its table of imported functions is read-only. -U drops the level
  # that CXXFLAGS may name, as when Debian builds a package.
  list(APPEND flags -U_FORTIFY_SOURCE -D_FORTIFY_SOURCE=3 -fstack-protector-strong)
  add_link_options(-Wl,-z,now)
endif()
add_compile_options(${flags})
# Tests, logs and the debugger name files relative to the project's root, whichever worktree filled the compiler cache.
add_compile_options(-ffile-prefix-map=${CMAKE_SOURCE_DIR}/=)
add_link_options(-fuse-ld=mold -Wl,--as-needed)
if(SANITIZE)
  add_link_options(-fsanitize=address,undefined)
elseif(SANITIZE_THREADS)
  add_link_options(-fsanitize=thread)
endif()

# Relative paths, and no build folder in the hash, so that all worktrees can use the same cache entries.
# CCACHE_DEPEND saves a run of the preprocessor at every miss; for CCACHE_PCH_EXTSUM see precompile() below.
# On machines where new memory is slow, large pages save the compiler a third of its time.
set(large_pages GLIBC_TUNABLES=glibc.malloc.hugetlb=1:glibc.malloc.top_pad=33554432)
set(base_dir CCACHE_BASEDIR=${CMAKE_SOURCE_DIR})
if(CMAKE_SOURCE_DIR MATCHES "[$]")
  set(base_dir)  # ccache would look for a variable of that name
endif()
set(cache env ${large_pages} ${base_dir} CCACHE_NOHASHDIR=1 CCACHE_SLOPPINESS=pch_defines,time_macros
  CCACHE_DEPEND=1 CCACHE_PCH_EXTSUM=1 ccache)
set(CMAKE_CXX_COMPILER_LAUNCHER ${cache})
set(CMAKE_C_COMPILER_LAUNCHER ${cache})

# The precompiled standard library. There is one for each machine, outside the worktrees, since the compiler cache would
# otherwise only work in the first of them. If ~/.cache is emptied, cmake runs again and makes it again.
set(pch_flags -std=c++23 ${optimisation} ${flags})
set(make_pch env ${large_pages} ${CMAKE_CXX_COMPILER} ${pch_flags} -Xclang -fno-pch-timestamp -fpch-instantiate-templates -x c++-header)
# Its name contains a hash of what the compiler compares: its own version, and the text of all headers. Both change with
# the system's packages, whose files are often older than those built from them.
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS /var/lib/dpkg/status)
execute_process(COMMAND ${CMAKE_CXX_COMPILER} --version OUTPUT_VARIABLE compiler COMMAND_ERROR_IS_FATAL ANY)
execute_process(COMMAND ${CMAKE_CXX_COMPILER} ${pch_flags} -E -x c++ ${CMAKE_SOURCE_DIR}/cmake/std.h
  COMMAND sed "/^#/d" COMMAND sha1sum OUTPUT_VARIABLE headers COMMAND_ERROR_IS_FATAL ANY)
string(SHA1 pch_key "${CMAKE_CXX_COMPILER} ${compiler} ${pch_flags} ${headers}")
string(SUBSTRING ${pch_key} 0 12 pch_key)
set(pch_dir $ENV{HOME}/.cache/talverno-build/${pch_key})
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${pch_dir}/std.pch)
if(NOT EXISTS ${pch_dir}/std.pch)
  file(MAKE_DIRECTORY ${pch_dir})
  configure_file(${CMAKE_SOURCE_DIR}/cmake/std.h ${pch_dir}/std.h COPYONLY)
  string(RANDOM own)
  execute_process(COMMAND ${make_pch} std.h -o std.${own} WORKING_DIRECTORY ${pch_dir} COMMAND_ERROR_IS_FATAL ANY)
  file(WRITE ${pch_dir}/std.pch.sum ${pch_key})
  file(RENAME ${pch_dir}/std.${own} ${pch_dir}/std.pch)
endif()
file(CONFIGURE OUTPUT std.pch.key CONTENT "${pch_key}\n")
list(JOIN pch_flags " " words)
file(CONFIGURE OUTPUT takes_pch.sh CONTENT [[exec @CMAKE_CXX_COMPILER@ @words@ -fsyntax-only -x c++ /dev/null -include-pch "$1" 2>/dev/null]] @ONLY)
set(takes_std_pch "$<AND:$<COMPILE_LANGUAGE:CXX>,$<NOT:$<BOOL:$<TARGET_PROPERTY:HAS_OWN_PCH>>>>")
add_compile_options("$<${takes_std_pch}:SHELL:-include-pch ${pch_dir}/std.pch>")

# A precompiled header with headers of ours, cmake/NAME.h. It contains the paths of its worktree, so each worktree makes
# its own. The compiler cache hashes NAME.pch.sum instead, which is the same if the preprocessed text is.
function(precompile name)
  set(header ${CMAKE_SOURCE_DIR}/cmake/${name}.h)
  set(roots -I${CMAKE_SOURCE_DIR}/apps/client -I${CMAKE_SOURCE_DIR}/libs)
  add_custom_command(OUTPUT ${name}.pch DEPENDS ${header} ${CMAKE_BINARY_DIR}/std.pch.key DEPFILE ${name}.pch.d VERBATIM
    COMMAND ${make_pch} ${roots} ${header} -MD -MF ${name}.pch.d -o ${name}.pch
    COMMAND ${CMAKE_CXX_COMPILER} ${pch_flags} ${roots} -ffile-prefix-map=${CMAKE_SOURCE_DIR}=. -E -P -x c++ ${header}
      | sha1sum > ${name}.pch.sum)
  add_custom_target(${name}_pch DEPENDS ${name}.pch)
endfunction()
