#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/ui.h"

// Asynchronous paste. What is pasted belongs to the text field that had the keyboard. Some programs take their time to
// hand it over. Until then a gap marks its place in the text (toolkit/text_gaps.h), and nothing else has to wait.
namespace ui::composer {

using discord::model::Snowflake;

// Copied files and pictures are attached, and removed from the input before the text field sees them.
void take_pasted_files(App&, toolkit::Context&, Snowflake channel);

// Files or text were dropped on the chat or on a forum, and an event::Arrival with this number will hand them over.
// They go where pasting would put them.
void await_dropped(App&, Snowflake channel, uint64_t number);

void draw_waiting_bar(App&, toolkit::Ui&, Snowflake channel);  // only while the message box waits for something

void draw_waiting_hints(App&, toolkit::Context&);  // beside the fields of forms that wait

// Frame steps. `hold_presses` runs before anything is drawn, and keeps a form from being sent while it waits for a
// paste. `take_arrivals` runs after everything was drawn.
void hold_presses(App&, toolkit::Context&);
void take_arrivals(App&, toolkit::Context&);

}
