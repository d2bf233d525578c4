#pragma once

#include <cstdint>

namespace glpainter {

// How a program reads drawcore's vertices from the buffer. Recorded only once if the context supports that.
class VertexArray {
 public:
  explicit VertexArray(uint32_t vertex_buffer);
  ~VertexArray();
  VertexArray(const VertexArray&) = delete;
  VertexArray& operator=(const VertexArray&) = delete;

  void bind() const;
  void unbind() const;

 private:
  uint32_t vertex_buffer_ = 0;
  uint32_t name_ = 0;  // 0: not supported, so bind() sets everything each time
};

// Their locations are the same in every program.
struct Attribute {
  const char* name;
  int components;
  uint32_t type;
  int offset;
};
inline constexpr int ATTRIBUTES = 3;
extern const Attribute ATTRIBUTE[ATTRIBUTES];

}
