/*
 * Stores linked programs as files, each a Head followed by the driver's bytes, and turns them back
 * into programs. Both hashes in the Head must match before the bytes reach the driver, and any
 * mismatch or refusal gives 0, upon which the caller compiles. If the driver offers no binary
 * formats, the folder stays empty, and that switches off both loading and keeping.
 */
#include "glpainter/program_files.h"

#include <cstring>
#include <string>
#include <utility>

#include <epoxy/gl.h>

#include "base/files.h"
#include "base/log.h"

namespace glpainter {
namespace {

// The beginning of a file, before the driver's bytes.
struct Head {
  uint64_t origin = 0;  // a hash of the sources and the driver
  uint64_t body = 0;    // a hash of the driver's bytes, which not every driver checks
  // Wider than a GLenum, so that the Head is three equal words without padding; its bytes are
  // written as they are.
  uint64_t format = 0;
};

uint64_t hash_of(std::string_view bytes) {
  // The standard promises equal results only within one run. If they do change, the file merely no
  // longer matches.
  return std::hash<std::string_view>{}(bytes);
}

uint64_t origin_of(std::string_view sources) {
  std::string all(sources);
  for (const GLenum what : {GL_VENDOR, GL_RENDERER, GL_VERSION})
    if (const auto* text = glGetString(what)) all += reinterpret_cast<const char*>(text);
  return hash_of(all);
}

bool driver_hands_out_programs() {
  // The functions belong to OpenGL 4.1 and OpenGL ES 3.0, or come with the extension. A driver may
  // have them and still offer no format, hence the count.
  const bool knows_how =
      epoxy_gl_version() >= (epoxy_is_desktop_gl() ? 41 : 30) || epoxy_has_gl_extension("GL_ARB_get_program_binary");
  GLint formats = 0;
  if (knows_how) glGetIntegerv(GL_NUM_PROGRAM_BINARY_FORMATS, &formats);
  return formats > 0;
}

}

ProgramFiles::ProgramFiles(std::filesystem::path folder) {
  if (driver_hands_out_programs()) folder_ = std::move(folder);
}

uint32_t ProgramFiles::load(std::string_view name, std::string_view sources) const {
  const auto file = folder_.empty() ? std::nullopt : files::read(folder_ / name);
  Head head;
  // A file that is no longer than the Head has no program in it.
  if (!file || file->size() <= sizeof head) return 0;
  std::memcpy(&head, file->data(), sizeof head);
  const std::string_view body = std::string_view(*file).substr(sizeof head);
  if (head.origin != origin_of(sources) || head.body != hash_of(body)) return 0;

  const GLuint program = glCreateProgram();
  glProgramBinary(program, GLenum(head.format), body.data(), GLsizei(body.size()));
  GLint good = 0;
  // OpenGL reports refused bytes as a failed link.
  glGetProgramiv(program, GL_LINK_STATUS, &good);
  if (good) return program;
  glGetError();  // a format that it no longer knows is an error, too
  glDeleteProgram(program);
  return 0;
}

void ProgramFiles::keep(std::string_view name, std::string_view sources, uint32_t program) const {
  if (folder_.empty()) return;
  GLint size = 0;
  glGetProgramiv(program, GL_PROGRAM_BINARY_LENGTH, &size);
  if (size <= 0) return;
  std::string body(size_t(size), '\0');
  GLenum format = 0;
  glGetProgramBinary(program, size, &size, &format, body.data());
  // The driver sets `size` to the number of bytes written, and the hash must cover just these.
  body.resize(size_t(size));

  const Head head{.origin = origin_of(sources), .body = hash_of(body), .format = format};
  if (!files::replace(folder_ / name, std::string(reinterpret_cast<const char*>(&head), sizeof head) + body))
    log::info("glpainter", "programs: can't write to {}: the next start compiles them again", folder_.string());
}

}
