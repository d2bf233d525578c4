#pragma once

#include "discord/model/message.h"
#include "store/store.h"

// What I may do with a message: the hover toolbar and the message menu ask the same questions.
namespace store {

using discord::model::Message;

bool is_forward(const Message&);
bool is_live(const Message&);  // kept by the service: neither on its way nor deleted, nor shown to me alone
bool can_react(const Store&, const Message&);
bool can_answer(const Store&, const Message&);
bool can_forward(const Store&, const Message&);
bool can_edit(const Store&, const Message&);  // also before it has arrived
bool can_delete(const Store&, const Message&);

}
