#include "ui/chat/list/arrivals.h"

#include <optional>
#include <span>

#include "app/messages/chat_sight.h"
#include "discord/model/message_type.h"
#include "store/channels.h"
#include "toolkit/groups.h"
#include "ui/chat/message/spoken_message.h"
#include "ui/widgets/names.h"

namespace ui::chat {
namespace {

struct Heard {
  std::optional<Snowflake> up_to;
  static constexpr auto lives = app::Lives::Channel;
};

}

void speak_new_messages(App& app, Snowflake channel, const store::HistoryState& history) {
  constexpr size_t MOST_AT_ONCE = 5;
  if (!toolkit::has_listener(app.ctx()) || !history.loaded() || history.from_cache()) return;
  if (app::chat_in_sight(app) != channel) return;  // a notification reports them
  std::span<const Message> messages = history.messages;
  while (!messages.empty() && (messages.back().pending || messages.back().failed))
    messages = messages.first(messages.size() - 1);  // messages still to be sent are at the end
  if (messages.empty()) return;
  auto& heard = app.state<Heard>();
  const auto before = std::exchange(heard.up_to, messages.back().id);
  if (!before) return;
  size_t first = messages.size();
  while (first > 0 && messages[first - 1].id > *before && messages.size() - first < MOST_AT_ONCE) --first;
  const Channel* const conversation = store::channel(app.store(), channel);
  const bool rings = conversation && conversation->type == ChannelType::Dm;
  for (; first < messages.size(); ++first) {
    const Message& message = messages[first];
    if (message.type == message_type::CALL && rings) continue;  // the call itself is announced
    const bool is_mine = app.store()->me && app.store()->me->id == message.author.id;
    if (!is_mine) speak(app.ctx(), spoken_message(app, message));
  }
}

}
