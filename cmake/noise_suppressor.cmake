# The neural noise suppressor and its trained model come from npm as WebAssembly, which wasm2c turns into C.
set(rnnoise ${CMAKE_BINARY_DIR}/npm/node_modules/@jitsi/rnnoise-wasm/dist/rnnoise.wasm)
set(rnnoise_dir ${CMAKE_BINARY_DIR}/generated/sound/rnnoise)
file(MAKE_DIRECTORY ${rnnoise_dir})
add_custom_command(OUTPUT ${rnnoise_dir}/rnnoise.c ${rnnoise_dir}/rnnoise.h
  COMMAND wasm2c ${rnnoise} --module-name rnnoise --output rnnoise.c
  # wasm2c forces every load to happen, so that a wrong one traps. Nothing here catches traps, and this makes loops
  # slow.
  COMMAND sed -i "s/define wasm_asm __asm__/define wasm_asm(pin)/; s/__asm__(.*(var));//" rnnoise.c
  # The wasm2c of Debian 12 uses other names than that of Debian 13.
  COMMAND sed -i "s/Z_rnnoise_instance_t/w2c_rnnoise/g; s/Z_a_instance_t/w2c_a/g; s/Z_rnnoiseZ_/w2c_rnnoise_/g"
    rnnoise.c rnnoise.h
  COMMAND sed -i "s/Z_aZ_/w2c_a_/g; s/Z_rnnoise_/wasm2c_rnnoise_/g" rnnoise.c rnnoise.h
  WORKING_DIRECTORY ${rnnoise_dir}
  DEPENDS ${rnnoise}
  COMMENT "Translating the noise suppressor"
  VERBATIM)
set_source_files_properties(${rnnoise_dir}/rnnoise.c PROPERTIES COMPILE_OPTIONS -w)
target_sources(voice PRIVATE ${rnnoise_dir}/rnnoise.c ${rnnoise_dir}/rnnoise.h)
target_include_directories(voice PRIVATE ${CMAKE_BINARY_DIR}/generated/sound)
