#include "ui/chat/list/row_grouping.h"

#include "discord/model/message_type.h"
#include "store/message_rights.h"
#include "store/messages.h"
#include "text/format/time_texts.h"

namespace ui::chat {
namespace {

namespace message_type = discord::model::message_type;

constexpr int64_t GROUP_ENDS_AFTER_MS = 7 * 60 * 1000;

}

int32_t local_day(std::string_view timestamp) {
  const auto date = format::local_date_of(timestamp);
  return date ? int32_t(std::chrono::sys_days(*date).time_since_epoch().count()) : 0;
}

bool continues(const Message& message, const Message& previous) {
  if (message.author.id != previous.author.id || message.type != message_type::PLAIN) return false;
  // A bridge to another chat posts the messages of many people through one webhook.
  if (message.webhook_id && message.author.username != previous.author.username) return false;
  if (previous.type != message_type::PLAIN && previous.type != message_type::REPLY) return false;
  if (store::is_forward(message) && !message.message_snapshots.empty()) return false;
  return store::written_ms(message) - store::written_ms(previous) < GROUP_ENDS_AFTER_MS;
}

}
