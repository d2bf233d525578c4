#pragma once

#include <array>
#include <cstdint>
#include <filesystem>

#include "base/result.h"
#include "glpainter/program_files.h"
#include "glpainter/shaders.h"

namespace glpainter {

struct Program {
  uint32_t name = 0;
  int screen_size = -1, font = -1, font_texel = -1;

  // The uniforms as they were last set.
  float font_mode = -1;
  std::array<float, 2> screen{}, texel{};
};

// Loads or compiles each program when it is first needed: the first frame doesn't wait for programs that it doesn't
// use.
class Programs {
 public:
  Programs(ShaderSwitches common, bool first_row_on_top, std::filesystem::path folder);
  ~Programs();
  Programs(const Programs&) = delete;
  Programs& operator=(const Programs&) = delete;

  base::Result<Program*> get(Ink, bool dual_source);
  const ShaderSwitches& common() const { return common_; }
  void release_compiler();  // its memory; the next program to be compiled takes longer

 private:
  base::Result<uint32_t> load_or_compile(const ShaderSwitches&);

  ShaderSwitches common_;
  bool first_row_on_top_;  // of the framebuffer
  ProgramFiles files_;
  std::array<Program, 6> programs_;
  bool compiler_is_awake_ = false;
};

}
