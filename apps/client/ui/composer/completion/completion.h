#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"
#include "ui/widgets/draft_field.h"

// The list beside a message that is being written or edited. It completes words that begin with "@", "#" or ":".
namespace ui::composer {

// Call this before the text field gets the keys. While the list is open, it takes arrows, Tab, Enter and Escape.
void take_completion_keys(App&, const DraftField&);

// Call this after the text field was drawn. Finds the word at the cursor, shows the list beside `box` and inserts what
// was chosen.
void draw_completion(App&, discord::model::Snowflake channel, DraftField, const toolkit::Rect& box);
std::optional<toolkit::Rect> completion_rect(App&);  // none: closed

// Replaces ":octopus:" with the emoji as soon as the last colon is typed.
void turn_shortcode_into_emoji(App&, discord::model::Snowflake channel, DraftField);

}
