#pragma once

#include "app/app.h"
#include "app/settings/preferences.h"
#include "ui/widgets/setting_rows.h"

// Rows that store what the user chose.
namespace ui::settings {

// A switch or choice that is saved on this machine: a member of a record of local/prefs.
void preference_row(App&, Ui&, const Caption& title, bool& on, const Caption& description = {}, bool enabled = true);
template <class T> void preference_row(App&, Ui&, const Caption& title, T& value, Choices<T>);
// A slider that stops at those values. `text` names one.
void preference_row(App&, Ui&, const Caption& title, float& value, std::span<const uint32_t> stops,
                    std::string (*text)(uint32_t));

// The pieces that settings pages are laid out with.
void card(Ui&, Body);  // with room below it
void note(Ui&, const Caption&);
void title_and_note(Ui&, const Caption& title, const Caption& note);

bool hides_personal_data(App&);  // Streamer Mode

// A switch that is saved at the service, under that key of the account's settings document, and on by default.
void account_row(App&, Ui&, const Caption& title, const char* key, const Caption& description = {});

template <class T> void preference_row(App& app, Ui& ui, const Caption& title, T& value, Choices<T> choices) {
  if (select_row<T>(ui, Id::of("preference", title.shown()), title, value, choices)) app.later(prefs::save);
}

}
