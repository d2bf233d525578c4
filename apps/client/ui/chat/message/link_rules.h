#pragma once

#include "discord/model/message.h"

namespace ui::chat {

// The message is just the address of a picture, which is shown below it anyway.
bool is_bare_picture_link(const discord::model::Message&);

// For a reply's preview of a message without text: "Click to see attachment". Null: the message has text.
const char* reply_placeholder(const discord::model::Message&);

}
