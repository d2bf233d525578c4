#include "store/message_rights.h"

#include "discord/model/flags.h"
#include "discord/model/message_type.h"
#include "discord/model/type_numbers.h"
#include "store/permissions.h"
#include "store/users.h"

namespace store {

namespace message_type = discord::model::message_type;

bool is_forward(const Message& message) {
  return message.message_reference && message.message_reference->type == reference_type::FORWARD;
}

bool is_live(const Message& message) {
  const bool is_only_for_me = message.flags & discord::model::message_flag::ONLY_FOR_ME;
  return !message.deleted && !message.pending && !message.failed && !is_only_for_me;
}

bool can_react(const Store& store, const Message& message) {
  return is_live(message) && can_add_reactions(store, message.channel_id);
}

bool can_answer(const Store& store, const Message& message) {
  return is_live(message) && message_type::is_written_by_people(message.type) &&
         can_send_messages(store, message.channel_id);
}

bool can_forward(const Store&, const Message& message) {
  return is_live(message) && (message.type == message_type::PLAIN || message.type == message_type::REPLY) &&
         !message.poll && message.components.empty();
}

bool can_edit(const Store& store, const Message& message) {
  const bool has_own_text = (message.type == message_type::PLAIN || message.type == message_type::REPLY) &&
                            !message.poll && !(is_forward(message) && !message.message_snapshots.empty());
  return !message.deleted && has_own_text && !message.is_cut && is_me(store, message.author.id) &&
         !is_shut(store, message.channel_id);
}

bool can_delete(const Store& store, const Message& message) {
  if (message.deleted || !message_type::can_be_deleted(message.type)) return false;
  if (is_me(store, message.author.id)) return true;
  return is_live(message) ? can_manage_messages(store, message.channel_id) : message.failed;
}

}
