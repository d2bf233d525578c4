#include "app/settings/css_theme.h"

#include <filesystem>

#include "app/settings/plugins.h"
#include "app/settings/theme.h"
#include "backend/commands/media.h"
#include "backend/link.h"
#include "base/files.h"
#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "local/data_folders.h"
#include "plindor/theme/css_reader.h"
#include "style/theme_fonts.h"
#include "text/i18n.h"

namespace app {
namespace {

// The address that the user asked for last. It takes the saved source's place only once its sheet has come.
struct Awaited {
  std::string source;
  static constexpr auto lives = Lives::Program;
};

void import_css(App& app) {
  auto& theme = app.state<CssTheme>();
  const std::string css = theme.css + "\n" + plugin_host(app).theme.quick_css;
  theme.parsed.reset();
  if (!text::trim(css).empty()) theme.parsed = plindor::theme::parse_theme_css(css);
  apply_theme(app);
  fonts::ThemeFontNames names;
  if (theme.parsed) names = {theme.parsed->ui_fonts, theme.parsed->code_fonts};
  fonts::set_theme_fonts(app.ctx(), std::move(names), data_folders::config() / "fonts");
}

void tell(App& app, std::string_view notice, bool has_failed) {
  app.state<CssTheme>().notice = notice;
  app.state<CssTheme>().has_failed = has_failed;
}

// Asked for its size first, which a pipe or a device doesn't have: reading those might never end.
Result<std::string> read_sheet_file(const std::string& path) {
  std::error_code error;
  const auto size = std::filesystem::file_size(path, error);
  if (error) return std::unexpected(base::Error{error.message()});
  if (size > plindor::theme::MOST_SHEET_BYTES)
    return std::unexpected(base::Error{std::string(i18n::translate(plindor::theme::TOO_BIG))});
  const auto css = files::read(path);
  if (!css) return std::unexpected(base::Error{std::make_error_code(std::errc::permission_denied).message()});
  return text::make_utf8(*css);
}

bool changes_nothing(const std::string& css) {
  const auto theme = plindor::theme::parse_theme_css(css);
  return theme.applied.empty() && theme.ui_fonts.empty() && theme.code_fonts.empty();
}

// False: it is no theme, such as a web page in the place of one.
bool take_sheet(App& app, const std::string& source, std::string css) {
  const bool is_theme = !changes_nothing(css);
  if (is_theme) app.state<CssTheme>().css = std::move(css);
  const char* notice = is_theme ? "Loaded {source}" : "There is no theme at {source}: it changes nothing here.";
  tell(app, i18n::translate_format(notice, {{"source", source}}), !is_theme);
  return is_theme;
}

void load_theme_file(App& app, const std::string& path) {
  auto css = read_sheet_file(path);
  if (!css)
    return tell(app, i18n::translate_format("Couldn't read {path}: {e}", {{"path", path}, {"e", css.error().text}}),
                true);
  // Imports are only loaded for sheets that come from an address.
  const auto imports = plindor::theme::collect_imports(*css);
  if (!imports.empty() && changes_nothing(*css))
    return tell(app,
                i18n::translate_format("This file only imports another theme. Load its address instead: {src}",
                                       {{"src", imports.front()}}),
                true);
  take_sheet(app, path, std::move(*css));
}

void save_source(App& app, std::optional<std::string> source) {
  app.state<Awaited>() = {};
  auto& host = plugin_host(app);
  host.theme.source = std::move(source);
  save_plugin_config(host);
}

void load_source(App& app, const std::string& source) {
  constexpr char ONLY_HTTPS[] =
      "Themes load over https:// only (a plain http:// link could be changed on its way to you).";
  if (source.starts_with("http://")) return tell(app, i18n::translate(ONLY_HTTPS), true);
  if (!source.starts_with("https://")) return load_theme_file(app, source);
  tell(app, i18n::translate_format("Loading {src}…", {{"src", source}}), false);
  send_command(app.link(), commands::LoadThemeSource{source});
}

}

void load_saved_css_theme(App& app) {
  if (const auto& source = plugin_host(app).theme.source) load_source(app, *source);
  import_css(app);
}

void load_css_theme(App& app, std::string source) {
  source = text::trim(source);
  if (source.empty()) return;
  load_source(app, source);
  if (app.state<CssTheme>().has_failed) return;
  if (source.starts_with("https://")) return void(app.state<Awaited>().source = std::move(source));
  save_source(app, std::move(source));
  import_css(app);
}

void reset_css_theme(App& app) {
  save_source(app, {});
  app.state<CssTheme>().css.clear();
  tell(app, i18n::translate("Using the default theme."), false);
  import_css(app);
}

void set_quick_css(App& app, std::string css) {
  auto& host = plugin_host(app);
  host.theme.quick_css = std::move(css);
  save_plugin_config(host);
  import_css(app);
}

void theme_imported(App& app, events::ThemeImport&& event) {
  const bool is_awaited = event.source == app.state<Awaited>().source;
  if (!is_awaited && event.source != plugin_host(app).theme.source) return;  // the user has chosen another meanwhile
  if (!event.css) {
    const auto& reason = event.css.error().text;
    return tell(app, i18n::translate_format("Couldn't load {source}: {e}", {{"source", event.source}, {"e", reason}}),
                true);
  }
  if (!take_sheet(app, event.source, std::move(*event.css))) return;
  if (is_awaited) save_source(app, event.source);
  import_css(app);
}

}
