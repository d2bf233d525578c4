/*
 * Loads a web client's CSS theme from an address or a file, takes the user's own CSS on top, and
 * lists the palette colours that came of it. Both fields edit a Form that is filled once from the
 * saved configuration and then lives apart from it. Load, Reset and Apply queue jobs that change
 * the real theme. The notice and the colour list come from app::CssTheme, so they don't follow
 * what is being typed.
 */
#include <algorithm>

#include "app/settings/css_theme.h"
#include "app/settings/plugins.h"
#include "drawcore/colour.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "style/theme_fonts.h"
#include "ui/settings/pages.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/text_fields.h"

namespace ui::settings {
namespace {

using plindor::theme::AppliedSlot, plindor::theme::ParsedTheme;

// CSS that wasn't applied yet outlives the window.
struct Form {
  std::optional<plindor::ThemeConfig> typed;  // none: not filled from the saved one yet
  bool shows_warnings = false;
  static constexpr auto lives = app::Lives::Program;
};

// The saved theme is copied on first use, so later changes to it don't reach the form. The source
// is optional there, and an empty string is put in because the field needs a string to edit; an
// absent source and an empty one therefore look the same here.
plindor::ThemeConfig& typed(App& app) {
  auto& form = app.state<Form>();
  if (!form.typed) form.typed = app::plugin_host(app).theme;
  if (!form.typed->source) form.typed->source.emplace();
  return *form.typed;
}

void theme_loader_row(App& app, Ui& ui) {
  constexpr float LEAST_FIELD = 80;
  constexpr ButtonLook RESET{.kind = ButtonKind::Neutral};
  std::string& source = *typed(app).source;
  ui.row([&](Ui& ui) {
    // Keeps room for both buttons and the two gaps, and gives the field the rest, though at least
    // 80. With 500 available, buttons of 130 together and gaps of 8, the field gets 500 - 146 =
    // 354.
    const float buttons = button_width(ui, "Load") + button_width(ui, "Reset", RESET) + 2 * ui.spacing().x;
    const float width = std::max(ui.available_width() - buttons, LEAST_FIELD);
    const auto field =
        text_field(ui, {.text = source,
                        .id = Id::of("theme_source"),
                        .label = only_heard("CSS Theme"),
                        .hint = i18n::translate_format(
                            "{link}   or   {file}", {{"link", "https://…/theme.css"}, {"file", "/path/to/theme.css"}}),
                        .width = width});
    if (field.submitted) field.response.request_focus();  // the address may be wrong
    // Enter does the same as the button. `source` is a reference, but the capture copies the
    // string, so typing on doesn't change what the job loads.
    if (button(ui, "Load").clicked() || field.submitted)
      app.later([source](App& app) { app::load_css_theme(app, source); });
    if (button(ui, "Reset", RESET).clicked()) {
      // The form has its own copy of the address, so it is emptied here besides resetting the
      // theme. The typed QuickCSS is left alone.
      source.clear();
      app.later(app::reset_css_theme);
    }
  });
}

void draw_palette_row(Ui& ui, const AppliedSlot& applied) {
  // The offsets are fixed so that the columns line up from row to row: the swatch covers 0 to 18,
  // the label starts at 28 and the variable's name at 190.
  constexpr float HEIGHT = 26, SWATCH = 18, LABEL_X = 28, VARIABLE_X = 190;
  const auto& palette = palette::current();
  const Rect row = ui.allocate({ui.available_width(), HEIGHT}).rect;
  const Vec2 left{row.min.x, row.center().y};
  // The parts aren't multiplied by alpha yet, so they are converted before painting.
  const auto [red, green, blue, alpha] = applied.colour;
  ui.painter().rect(Rect::around(left + Vec2{SWATCH / 2, 0}, {SWATCH, SWATCH}), CornerRadii::same(4),
                    drawcore::colour_from_unmultiplied(red, green, blue, alpha), {1, palette.border});
  ui.painter().text(left + Vec2{LABEL_X, 0}, LEFT_CENTER, i18n::translate(applied.slot->label), fonts::plain(14),
                    palette.text_normal);
  ui.painter().text(left + Vec2{VARIABLE_X, 0}, LEFT_CENTER, applied.variable, fonts::plain(14), palette.text_muted);
}

// `is_open` is the form's own flag. A click flips it before it is tested, so the list opens or
// closes in the same pass.
void untranslated_variable_list(Ui& ui, const std::vector<std::string>& warnings, bool& is_open) {
  const auto& palette = palette::current();
  const std::string title = i18n::translate_format("{n} variables couldn't be translated", {{"n", warnings.size()}});
  if (fold_row(ui, Id::of("theme_warnings"), title, is_open).clicked()) is_open = !is_open;
  if (!is_open) return;
  for (const std::string& warning : warnings) label(ui, warning, fonts::plain(12), palette.text_muted);
}

void draw_result(App& app, Ui& ui, const ParsedTheme& theme) {
  ui.space(12);
  // Slots and variables are counted separately: a sheet with four variables, two of which fill a
  // slot, reads "2 of 21" and "4 CSS variables found".
  description(ui, i18n::translate_format("Translated {mapped} of {total} color slots ({found} CSS variables found).",
                                         {{"mapped", theme.applied.size()},
                                          {"total", plindor::theme::palette_slots().size()},
                                          {"found", theme.variable_count}}));
  if (const std::string note = fonts::theme_font_note(); !note.empty()) description(ui, note);
  ui.space(8);
  for (const AppliedSlot& applied : theme.applied) draw_palette_row(ui, applied);
  if (!theme.warnings.empty()) untranslated_variable_list(ui, theme.warnings, app.state<Form>().shows_warnings);
}

void draw_theme(App& app, Ui& ui) {
  const auto& theme = app.state<app::CssTheme>();
  description(
      ui, "Load a theme that was written for the web client. Its colors and fonts are taken over; its layout isn't.");
  ui.space(12);
  theme_loader_row(app, ui);
  // The notice and the result don't depend on each other, so a message about a load can stand
  // above the colours of a parsed theme.
  if (!theme.notice.empty()) {
    ui.space(8);
    const auto& palette = palette::current();
    label(ui, theme.notice, fonts::plain(14), theme.has_failed ? palette.danger_text : palette.text_normal);
  }
  if (theme.parsed) draw_result(app, ui, *theme.parsed);
}

void draw_quick_css(App& app, Ui& ui) {
  std::string& css = typed(app).quick_css;
  description(ui, "Your own rules come after the theme's, so they win.");
  ui.space(12);
  text_field(ui, {.text = css,
                  .id = Id::of("quick_css"),
                  .label = only_heard("QuickCSS"),
                  .hint = std::string_view(":root { --brand-500: #e8590c; }"),
                  .rows = 8});
  ui.space(12);
  // Compared with the saved text and not with what the form began with, so the button goes off
  // once the text is applied, and also when an edit is undone by hand.
  const bool is_changed = css != app::plugin_host(app).theme.quick_css;
  if (button(ui, "Apply QuickCSS", {.enabled = is_changed}).clicked())
    app.later([css](App& app) { app::set_quick_css(app, css); });
}

constexpr settings_frame::Section SECTIONS[] = {
    {"CSS Theme", draw_theme},
    {"QuickCSS", draw_quick_css},
};

}

constexpr settings_frame::Page THEMES_PAGE{
    .key = "THEMES", .title = "Themes", .icon = icons::PICTURE, .sections = SECTIONS};

}
