#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "base/result.h"
#include "glpainter/shaders.h"

namespace glpainter {

struct Program {
  uint32_t name = 0;
  int screen_size = -1, font = -1, font_texel = -1;
  float font_mode = -1;                    // as last set
  std::array<float, 2> screen{}, texel{};  // likewise
};

// Compiles each program when it is first needed: the first frame waits for no other.
class Programs {
 public:
  explicit Programs(ShaderSwitches common) : common_(common) {}
  ~Programs();
  Programs(const Programs&) = delete;
  Programs& operator=(const Programs&) = delete;

  base::Result<Program*> get(Ink, bool dual_source);
  const ShaderSwitches& common() const { return common_; }

 private:
  ShaderSwitches common_;
  std::array<Program, 6> programs_;
};

}
