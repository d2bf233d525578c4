#pragma once

#include "discord/model/message.h"
#include "store/store.h"

// What one may do with a message: the hover toolbar and the message menu ask the same questions.
namespace ui::chat {

using discord::model::Message;

bool is_live(const Message&);  // at the service: neither on its way nor deleted
bool can_react(const store::Store&, const Message&);
bool can_edit(const store::Store&, const Message&);
bool can_delete(const store::Store&, const Message&);

}
