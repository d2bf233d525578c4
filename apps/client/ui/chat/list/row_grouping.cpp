#include "ui/chat/list/row_grouping.h"

#include "discord/model/message_type.h"
#include "store/message_rights.h"
#include "text/format/time_texts.h"

namespace ui::chat {
namespace {

namespace message_type = discord::model::message_type;

constexpr uint64_t GROUP_ENDS_AFTER_MS = 7 * 60 * 1000;

uint64_t sent_at(const Message& message) {
  return message.id.value >> 22;
}

}

int32_t local_day(std::string_view timestamp) {
  const auto date = format::local_date_of(timestamp);
  return date ? int32_t(std::chrono::sys_days(*date).time_since_epoch().count()) : 0;
}

bool continues(const Message& message, const Message& previous) {
  if (message.author.id != previous.author.id || message.type != message_type::PLAIN) return false;
  if (previous.type != message_type::PLAIN && previous.type != message_type::REPLY) return false;
  if (store::is_forward(message) && !message.message_snapshots.empty()) return false;
  const uint64_t before = sent_at(previous), now = sent_at(message);
  return now < before || now - before < GROUP_ENDS_AFTER_MS;
}

}
