/*
 * Builds the page for the language and the clock format. Each language is listed under its native
 * name, and a pick is applied after the pass that drew the list.
 */
#include "app/settings/user_settings.h"
#include "local/prefs/appearance.h"
#include "text/locales.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/widgets/icons.h"

namespace ui::settings {
namespace {

void draw_language(App& app, Ui& ui) {
  std::vector<Choice<std::string_view>> languages;
  for (const i18n::Locale& locale : i18n::LOCALES) languages.push_back({locale.code, locale.native_name});
  // A local copy that the row changes; the app's language stays as it is until choose_language
  // runs. The pick is copied into a string, so the deferred work doesn't depend on this view.
  std::string_view code = i18n::current_locale();
  if (select_row<std::string_view>(ui, Id::of("settings_locale"), "Select a language", code, languages))
    app.later([locale = std::string(code)](App& app) { app::choose_language(app, locale); });
}

void draw_time(App& app, Ui& ui) {
  preference_row(app, ui, "24-hour clock", app.state<prefs::Appearance>().hour24);
}

constexpr settings_frame::Section SECTIONS[] = {{"Language", draw_language},
                                                {"Time Format", draw_time, {"24-hour clock"}}};

}

constexpr settings_frame::Page LANGUAGE_PAGE{
    .key = "LANGUAGE", .title = "Language & Time", .icon = icons::CLOCK, .sections = SECTIONS};

}
