/*
 * Builds the programs for each ink, with and without dual source, and hands them out.
 * Programs::get returns a finished one at once; otherwise load_or_compile makes the sources, tries
 * the stored files and only then compiles, links and stores. The flag compiler_is_awake_ links
 * this to release_compiler, which does nothing unless something was compiled since its last call.
 * The OpenGL context must be current throughout, from the constructor to the destructor.
 */
#include "glpainter/programs.h"

#include <utility>

#include <epoxy/gl.h>
#include <fmt/format.h>

#include "glpainter/vao.h"

namespace glpainter {
namespace {

// Reads the log of a shader or a program, which OpenGL does by different functions.
template <class GetNumber, class GetText> std::string log_of(GLuint name, GetNumber get_number, GetText get_text) {
  // OpenGL counts the closing zero here, but not in the length that it writes back: 12 becomes 11,
  // and the text is cut to that.
  GLint length = 0;
  get_number(name, GL_INFO_LOG_LENGTH, &length);
  if (length < 1) return {};
  std::string text(size_t(length), '\0');
  get_text(name, length, &length, text.data());
  text.resize(size_t(length));
  return text;
}

base::Result<GLuint> compile(GLenum kind, const std::string& source) {
  const GLuint shader = glCreateShader(kind);
  const char* text = source.c_str();
  glShaderSource(shader, 1, &text, nullptr);
  glCompileShader(shader);
  GLint good = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
  if (good) return shader;
  base::Error error{log_of(shader, glGetShaderiv, glGetShaderInfoLog)};
  glDeleteShader(shader);
  return std::unexpected(std::move(error));
}

base::Result<GLuint> link(GLuint vertex, GLuint fragment) {
  const GLuint program = glCreateProgram();
  for (const GLuint shader : {vertex, fragment}) glAttachShader(program, shader);
  // Locations take effect at the next link, so they must be bound before it.
  for (GLuint place = 0; place < ATTRIBUTES; ++place) glBindAttribLocation(program, place, ATTRIBUTE[place].name);
  glLinkProgram(program);
  GLint good = 0;
  glGetProgramiv(program, GL_LINK_STATUS, &good);
  // A shader that is still attached outlives glDeleteShader; once detached, it is freed when build
  // deletes it.
  for (const GLuint shader : {vertex, fragment}) glDetachShader(program, shader);
  if (good) return program;
  // The log must be read before the program is deleted.
  base::Error error{log_of(program, glGetProgramiv, glGetProgramInfoLog)};
  glDeleteProgram(program);
  return std::unexpected(std::move(error));
}

base::Result<GLuint> build(const std::string& vertex_source, const std::string& fragment_source) {
  const auto vertex = compile(GL_VERTEX_SHADER, vertex_source);
  if (!vertex) return std::unexpected(vertex.error());
  const auto fragment = compile(GL_FRAGMENT_SHADER, fragment_source);
  if (!fragment) {
    glDeleteShader(*vertex);
    return std::unexpected(fragment.error());
  }
  const auto linked = link(*vertex, *fragment);
  // The linked program no longer needs its shaders, and after a failed link they are of no use
  // either.
  glDeleteShader(*vertex);
  glDeleteShader(*fragment);
  return linked;
}

}

Programs::Programs(ShaderSwitches common, bool first_row_on_top, std::filesystem::path folder)
    : common_(common), first_row_on_top_(first_row_on_top), files_(std::move(folder)) {}

Programs::~Programs() {
  for (const Program& program : programs_)
    if (program.name) glDeleteProgram(program.name);
}

base::Result<Program*> Programs::get(Ink ink, bool dual_source) {
  // Two places for each ink: ink 2 with dual source gives 5, the last of the six. The pointer that
  // is returned stays valid as long as this object.
  Program& program = programs_[size_t(ink) * 2 + dual_source];
  if (program.name) return &program;

  ShaderSwitches switches = common_;
  switches.ink = ink;
  switches.dual_source = dual_source;
  const auto linked = load_or_compile(switches);
  // A failure isn't remembered, so the next call tries again.
  if (!linked) return std::unexpected(linked.error());

  program.name = *linked;
  program.screen_size = glGetUniformLocation(program.name, "u_screen_size");
  program.font = glGetUniformLocation(program.name, "u_font");
  program.font_texel = glGetUniformLocation(program.name, "u_font_texel");
  // glUniform sets the values of the program in use. The first call for a program therefore leaves
  // it in use, while later calls don't touch the binding.
  glUseProgram(program.name);
  glUniform1i(glGetUniformLocation(program.name, "u_sampler"), 0);
  glUniform1f(glGetUniformLocation(program.name, "u_up"), first_row_on_top_ ? 1.f : -1.f);
  return &program;
}

void Programs::release_compiler() {
  if (!std::exchange(compiler_is_awake_, false)) return;
  // Elsewhere the function may not exist: it came to desktop OpenGL with 4.1 or this extension.
  if (common_.context.es || common_.context.at_least(4, 1) || epoxy_has_gl_extension("GL_ARB_ES2_compatibility"))
    glReleaseShaderCompiler();
}

base::Result<uint32_t> Programs::load_or_compile(const ShaderSwitches& switches) {
  const std::string vertex = vertex_shader(switches), fragment = fragment_shader(switches);
  // Only ink and dual source are in the file's name. The other switches change the sources, so a
  // file made with different ones fails the hash check and is replaced.
  const std::string name = fmt::format("ink{}{}", int(switches.ink), switches.dual_source ? "-dual" : "");
  std::string sources = vertex + fragment;
  for (const Attribute& attribute : ATTRIBUTE) sources += attribute.name;  // the linked program contains their order
  if (const GLuint kept = files_.load(name, sources)) return kept;

  // Set before building, since a failed attempt wakes the compiler, too.
  compiler_is_awake_ = true;
  const auto built = build(vertex, fragment);
  if (built) files_.keep(name, sources, *built);
  return built;
}

}
