/*
 * Finds the installed fonts that a theme asks for and hands them to the toolkit. A request stores
 * its names and starts a detached thread, which lists the installed faces, resolves the names for
 * text and for code, and publishes the result. All shared state sits in one Lookup behind a mutex.
 * Before publishing, the thread compares its names with the stored ones, so only the latest
 * request takes effect.
 */
#include "style/theme_fonts.h"

#include <algorithm>
#include <mutex>
#include <thread>

#include <fmt/format.h>

#include "base/log.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "platform/system_fonts.h"
#include "style/fonts.h"
#include "text/i18n.h"
#include "toolkit/context.h"

namespace fonts {
namespace {

using system_fonts::Face;

// The differences between the list for text and the one for code.
struct Use {
  std::string_view aliases;  // lower case, between commas: names that mean the program's own font
  const char *found, *built_in, *missing, *all_missing;
};

// These count for both lists. The aliases in TEXT and CODE differ: "monospace" means the own font
// for code, but in the text list it leads to the families below.
constexpr std::string_view ALIASES = "gg sans,gg sans normal,rrsans,whitney,inherit,initial,unset,revert";
constexpr Use TEXT{"sans-serif,system-ui,ui-sans-serif,-apple-system,blinkmacsystemfont", "Font: {name}",
                   "Font: TalVerno's", "Font: {name} isn't installed on this PC, so TalVerno's is used",
                   "Font: none of {name} is installed on this PC, so TalVerno's is used"};
constexpr Use CODE{"monospace,ui-monospace,gg mono,gg sans mono,rrsans mono", "Code font: {name}",
                   "Code font: TalVerno's", "Code font: {name} isn't installed on this PC, so TalVerno's is used",
                   "Code font: none of {name} is installed on this PC, so TalVerno's is used"};

struct Generic {
  std::string_view keywords, families;
};
// Families stand in order of preference, and the first installed one is used.
constexpr Generic GENERIC_FAMILIES[] = {
    {"serif,ui-serif", "Times New Roman,Times,Noto Serif,DejaVu Serif,Liberation Serif"},
    {"sans-serif,ui-sans-serif,system-ui", "Segoe UI,Helvetica,Noto Sans,DejaVu Sans,Liberation Sans"},
    {"monospace,ui-monospace", "Consolas,Menlo,Noto Sans Mono,DejaVu Sans Mono,Liberation Mono"},
    {"cursive", "Comic Sans MS,Apple Chancery,URW Chancery L"},
    {"fantasy", "Impact,Papyrus"},
};

struct Lookup {
  std::mutex mutex;
  ThemeFontNames names;  // a thread that was looking for other names drops its result
  std::string note;
  // Whether the last published result had faces, so that they can be taken back later.
  bool has_faces = false;
};
Lookup& lookup = *new Lookup;  // never destroyed: its thread may outlive main()

struct Resolution {
  std::vector<Face> family{};  // empty: the program's own font
  std::string note{};
};

// Only the name is lowercased, so the list must be lower case already and have no spaces around
// its commas.
bool is_among(std::string_view list, std::string_view name) {
  return std::ranges::count(text::split(list, ','), text::lower(name)) > 0;
}

// The views point into the constants above or into the caller's string, which must outlive them.
std::vector<std::string_view> families_meant_by(std::string_view name) {
  for (const Generic& generic : GENERIC_FAMILIES)
    if (is_among(generic.keywords, name)) return text::split(generic.families, ',');
  return {name};
}

std::vector<Face> find_family(const std::vector<Face>& installed, std::string_view name) {
  const std::string wanted = text::lower(name);
  std::vector<Face> family;
  for (const Face& face : installed)
    if (std::ranges::count(face.families, wanted, text::lower)) family.push_back(face);
  return family;
}

// The first usable name wins. A name for the program's own font ends the search as well: in a text
// list of "Foo, sans-serif, Arial" without Foo installed, Arial isn't tried. The note tells the
// family that was really found, so "serif" may be reported as "Times New Roman".
Resolution resolve(const std::vector<Face>& installed, const std::vector<std::string>& names, const Use& use) {
  if (names.empty()) return {};
  for (const std::string& name : names) {
    if (is_among(ALIASES, name) || is_among(use.aliases, name))
      return {.note = std::string(i18n::translate(use.built_in))};
    for (const std::string_view meant : families_meant_by(name))
      if (auto family = find_family(installed, meant); !family.empty())
        return {std::move(family), i18n::translate_format(use.found, {{"name", meant}})};
  }
  return {.note = i18n::translate_format(names.size() == 1 ? use.missing : use.all_missing,
                                         {{"name", fmt::to_string(fmt::join(names, ", "))}})};
}

std::optional<ThemeFace> face_of(const Resolution& found, int weight, bool italic = false) {
  if (found.family.empty()) return std::nullopt;
  const Face& face = system_fonts::best_face(found.family, weight, italic);
  return ThemeFace{face.file, face.index};
}

// Called with the lookup's lock held.
void publish(toolkit::Context& ctx, const Resolution& text, const Resolution& code) {
  lookup.note = text.note + (text.note.empty() || code.note.empty() ? "" : "\n") + code.note;
  const bool has_faces = !text.family.empty() || !code.family.empty();
  // The exchange must stand on the left, or the short circuit would skip storing the new value.
  // The condition also holds when faces were in use and now there are none: the call with empty
  // faces then removes them.
  if (std::exchange(lookup.has_faces, has_faces) || has_faces)
    use_theme_faces(ctx, {.plain = face_of(text, 400),
                          .medium = face_of(text, 500),
                          .bold = face_of(text, 600),
                          .strong = face_of(text, 700),
                          .italic = face_of(text, 400, true),
                          .strong_italic = face_of(text, 700, true),
                          .code = face_of(code, 400)});
  ctx.request_redraw();
}

// The references are bound to the copies that std::thread made for this thread, so they stay valid
// until it ends.
void load_theme_fonts(toolkit::Context ctx, const ThemeFontNames& names, const std::filesystem::path& own_folder) {
  // Linux allows 15 characters for a thread name; a longer one would be refused.
  pthread_setname_np(pthread_self(), "talverno-font");
  // Done without the lock, so that set_theme_fonts() and theme_font_note() don't wait for the
  // search.
  const std::vector<Face> installed = system_fonts::installed_faces(own_folder);
  const Resolution text = resolve(installed, names.text, TEXT), code = resolve(installed, names.code, CODE);
  const std::lock_guard lock(lookup.mutex);
  if (lookup.names != names) return;
  log::info("talverno::style", "theme: {}; {}", text.note, code.note);
  publish(ctx, text, code);
}

}

void set_theme_fonts(toolkit::Context& ctx, ThemeFontNames names, std::filesystem::path own_folder) {
  const std::lock_guard lock(lookup.mutex);
  // Repeated calls with the same names are cheap and start no second search.
  if (lookup.names == names) return;
  lookup.names = names;
  // No names: the own fonts come back at once, without a thread. A search still running finds
  // other names stored and drops its result.
  if (names == ThemeFontNames{}) return publish(ctx, {}, {});
  // Taking the first entry relies on the return above, which has dealt with empty names.
  lookup.note =
      i18n::translate_format("Looking for {name}…", {{"name", (names.text.empty() ? names.code : names.text)[0]}});
  // The names may be moved because lookup.names already has its copy. The new thread can't publish
  // before this function releases the lock.
  std::thread(load_theme_fonts, ctx, std::move(names), std::move(own_folder)).detach();
}

std::string theme_font_note() {
  // The note is copied while the lock is held, since a search may replace it at any moment.
  const std::lock_guard lock(lookup.mutex);
  return lookup.note;
}

}
