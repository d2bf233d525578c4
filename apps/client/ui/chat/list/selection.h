#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/names.h"

// The MessageSelect plug-in: Ctrl+Shift+click selects messages of the open channel, and Ctrl+C copies them.
namespace ui::chat {

bool is_selecting(App&, const InputState&);  // the keys for selecting are held
bool is_selected(App&, Snowflake message);

// The check circle at the row's right end. While the user is selecting, a click anywhere on the row counts.
void draw_selection_mark(App&, Ui&, Snowflake message, const Rect& row, bool is_continued);

// Call this before the channel is drawn, so that no text field takes the Copy command. Escape clears the selection.
void copy_selected_messages(App&, Context&, Snowflake channel);

}
