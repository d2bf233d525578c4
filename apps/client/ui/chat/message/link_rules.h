#pragma once

#include "discord/model/message.h"

namespace ui::chat {

// The message is nothing but the address of a picture, which shows below it anyway.
bool is_bare_picture_link(const discord::model::Message&);

// For a reply's preview of a message without words: "Click to see attachment"; null: it has some.
const char* reply_placeholder(const discord::model::Message&);

}
