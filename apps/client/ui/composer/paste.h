#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/ui.h"

// Asynchronous paste. What is pasted belongs to the text field that had the keyboard. Some programs take their time to
// hand it over: until then it has its place there (toolkit/text_gaps.h), and nothing else waits.
namespace ui::composer {

using discord::model::Snowflake;

// Copied files and pictures are attached; the text field then sees nothing to paste.
void take_pasted_files(App&, toolkit::Context&, Snowflake channel);

// Files or words that were let go over the chat, or over a forum, and are handed over by an event::Arrival of that
// number. They come to where pasting would put them.
void await_dropped(App&, Snowflake channel, uint64_t number);

void draw_waiting_bar(App&, toolkit::Ui&, Snowflake channel);  // nothing while the message box waits for nothing

void draw_waiting_hints(App&, toolkit::Context&);  // beside the fields of forms

// Frame steps: before anything is drawn, as forms wait for what was pasted into them, and after it.
void hold_presses(App&, toolkit::Context&);
void take_arrivals(App&, toolkit::Context&);

}
