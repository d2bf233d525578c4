#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "toolkit/types.h"

namespace json {
class Reader;
}

// The pinned messages of a channel, below their button in the header.
namespace ui::chat::pins {

void note_button(App&, const toolkit::Rect&);  // called by the header in every frame
void open(App&, discord::model::Snowflake channel);
void toggle(App&, discord::model::Snowflake channel);
bool is_open(App&);
void draw(App&, toolkit::Context&);

void drop(App&, discord::model::Snowflake message);                            // the user has unpinned it
const discord::model::Message* find(App&, discord::model::Snowflake message);  // in the open list
void pins_changed(App&, json::Reader&);  // called when somebody has pinned or unpinned a message

}
