/*
 * Tells OpenGL where the attributes lie in a vertex. With vertex arrays the constructor records
 * this once and bind() just selects the record; without them bind() repeats the calls and unbind()
 * takes them back.
 */
#include "glpainter/vao.h"

#include <cstddef>
#include <string_view>

#include <epoxy/gl.h>

#include "base/log.h"
#include "drawcore/mesh.h"

namespace glpainter {
namespace {

// Refers to the buffer bound to GL_ARRAY_BUFFER at the time of the call, so that has to be bound
// first.
void set_pointers() {
  for (int place = 0; place < ATTRIBUTES; ++place) {
    const auto& [name, components, type, offset] = ATTRIBUTE[place];
    // GL_FALSE leaves the colour's bytes as 0 to 255 in the shader instead of 0 to 1. The pointer
    // is really an offset into the buffer.
    glVertexAttribPointer(GLuint(place), components, type, GL_FALSE, sizeof(drawcore::Vertex),
                          reinterpret_cast<const void*>(ptrdiff_t(offset)));
    glEnableVertexAttribArray(GLuint(place));
  }
}

// Whether this version has vertex arrays only as an extension. `version` is GL_VERSION.
bool needs_vertex_array_extension(std::string_view version) {
  // Asked first, because a browser's version can name OpenGL ES as well, as in "WebGL 1.0 (OpenGL
  // ES 2.0 Chromium)".
  if (const size_t web = version.rfind("WebGL "); web != version.npos) return version.substr(web).contains("1.0");
  if (version.contains("OpenGL ES ")) return version.contains("2.0");
  return version.starts_with('2');
}

bool has_vertex_arrays() {
  const auto* version = reinterpret_cast<const char*>(glGetString(GL_VERSION));
  return !needs_vertex_array_extension(version ? version : "") ||
         epoxy_has_gl_extension("GL_ARB_vertex_array_object") || epoxy_has_gl_extension("GL_OES_vertex_array_object");
}

}

const Attribute ATTRIBUTE[ATTRIBUTES] = {
    {"a_pos", 2, GL_FLOAT, offsetof(drawcore::Vertex, pos)},
    {"a_tc", 2, GL_FLOAT, offsetof(drawcore::Vertex, uv)},
    {"a_srgba", 4, GL_UNSIGNED_BYTE, offsetof(drawcore::Vertex, colour)},
};

VertexArray::VertexArray(uint32_t vertex_buffer) : vertex_buffer_(vertex_buffer) {
  if (!has_vertex_arrays()) {
    log::debug("glpainter::vao", "VAO not supported");
    return;
  }
  glGenVertexArrays(1, &name_);
  glBindVertexArray(name_);
  glBindBuffer(GL_ARRAY_BUFFER, vertex_buffer_);
  set_pointers();
  // Otherwise later attribute calls elsewhere would change this record.
  glBindVertexArray(0);
}

VertexArray::~VertexArray() {
  if (name_) glDeleteVertexArrays(1, &name_);
}

void VertexArray::bind() const {
  if (name_) return glBindVertexArray(name_);
  glBindBuffer(GL_ARRAY_BUFFER, vertex_buffer_);
  set_pointers();
}

void VertexArray::unbind() const {
  if (name_) return glBindVertexArray(0);
  glBindBuffer(GL_ARRAY_BUFFER, 0);
  // Without a vertex array the enabled attributes are state of the whole context and would stay on
  // for other drawing.
  for (GLuint place = 0; place < ATTRIBUTES; ++place) glDisableVertexAttribArray(place);
}

}
