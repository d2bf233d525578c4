#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"
#include "ui/widgets/draft_field.h"

// The list beside a message that is being written or edited, which completes what begins with "@", "#" or ":".
namespace ui::composer {

// Before the text field sees them: arrows, Tab, Enter and Escape are the list's while it is open.
void take_completion_keys(App&, const DraftField&);

// After it: finds the word at the cursor, shows the list beside the box, puts in what was chosen.
void draw_completion(App&, discord::model::Snowflake channel, DraftField, const toolkit::Rect& box);
std::optional<toolkit::Rect> completion_rect(App&);  // none: closed

// When the last colon of ":octopus:" was typed.
void turn_shortcode_into_emoji(App&, discord::model::Snowflake channel, DraftField);

}
