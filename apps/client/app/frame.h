#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

// Steps of the core that run in every frame. Their order is in main/frame_steps.cpp.
namespace app {

using discord::model::Snowflake;

void load_open_channel(App&, toolkit::Context&);          // its messages, when they are missing or out of date
void show_unread_in_background(App&, toolkit::Context&);  // the "NEW" line, for messages that come while nobody looks
void acknowledge_open_channel(App&, toolkit::Context&);   // while the user looks at its newest message
void note_chat_in_sight(App&, toolkit::Context&);         // once all is drawn
void leave_gone_place(App&, toolkit::Context&);           // also one that I may no longer see
void record_step(App&, toolkit::Context&);                // for go_back
void drop_old_toasts(App&, toolkit::Context&);
void schedule_next_frame(App&, toolkit::Context&);

void finish_pass(App&, toolkit::Context&);  // runs what was left for later; the last step of every pass

}
