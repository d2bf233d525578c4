/*
 * Hands out font specs by family name, and keeps the theme faces and the CJK script from which the
 * catalog is built. A change to either one rebuilds the whole catalog and gives it to the context.
 * Until install_fonts() has set a script, the other two entry points install nothing.
 */
#include "style/fonts.h"

#include <algorithm>
#include <mutex>

#include "base/log.h"
#include "style/font_catalog.h"
#include "toolkit/context.h"

namespace fonts {
namespace {

FontSpec named(float size, const char* family) {
  return {size, FontFamily::named(family)};
}

float message_size = 16;

struct Installed {
  std::mutex mutex;  // theme faces are set by the thread that looks for them
  ThemeFaces theme;
  // Empty until install_fonts() has run. install() dereferences it, so callers must make sure that
  // it is set.
  std::optional<CjkScript> script;
} installed;

// Called with the lock held.
void install(toolkit::Context& ctx) {
  ctx.set_fonts(build_font_catalog(installed.theme, *installed.script));
}

}

FontSpec plain(float size) {
  return {size, {}};
}
FontSpec medium(float size) {
  return named(size, "medium");
}
FontSpec bold(float size) {
  return named(size, "bold");
}
FontSpec icons(float size) {
  return named(size, "icons");
}

float chat_size() {
  return message_size;
}
void set_chat_size(float size) {
  message_size = std::clamp(size, 12.f, 24.f);
}

FontFamily emphasis_font_family(bool bold, bool italic) {
  if (!bold && !italic) return {};
  // Bold alone gives "strong", italic alone "italic", and both "strong-italic".
  return FontFamily::named(!italic ? "strong" : bold ? "strong-italic" : "italic");
}

void install_fonts(toolkit::Context& ctx, std::string_view locale) {
  const std::lock_guard lock(installed.mutex);
  installed.script = script_for_locale(locale);
  install(ctx);
}

void update_cjk_fonts(toolkit::Context& ctx, std::string_view locale) {
  const CjkScript script = script_for_locale(locale);
  const std::lock_guard lock(installed.mutex);
  if (!installed.script || *installed.script == script) return;
  // The new script is stored even if the next check returns early, so that a later rebuild uses
  // it.
  const CjkScript before = *std::exchange(installed.script, script);
  // Compares the order of the table rows by address. Japanese and None give the same order, so
  // switching between them needs no rebuild.
  if (other_scripts(before) == other_scripts(script)) return;
  log::info("talverno::style", "fonts: CJK characters in {} forms", name_of(script));
  install(ctx);
  ctx.request_redraw();
}

void use_theme_faces(toolkit::Context& ctx, ThemeFaces theme) {
  const std::lock_guard lock(installed.mutex);
  installed.theme = std::move(theme);
  // Faces that arrive before the first install are only stored, and install_fonts() picks them up.
  if (installed.script) install(ctx);
}

}
