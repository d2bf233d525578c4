#pragma once

#include <string>

#include "store/as_of.h"
#include "ui/profile/shown_person.h"

// What the user notes down about others; only they see it.
namespace ui::profile {

std::string note_about(App&, Snowflake user);  // asked for when first wanted; empty: none
void save_note(App&, Snowflake user, const std::string& text);
void note_changed(App&, json::Reader&, store::AsOf);  // by me, perhaps on another device
void write_note(App&, Snowflake user);                // the full profile's field takes the keyboard once it is there
void draw_note(App&, Ui&, const ShownPerson&);
void save_abandoned_note(App&, toolkit::Context&);  // a frame step: the profile was closed during the writing

}
