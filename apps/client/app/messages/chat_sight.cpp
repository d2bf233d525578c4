#include "app/messages/chat_sight.h"

#include "app/navigation.h"
#include "store/channels.h"

namespace app {
namespace {

bool is_voice_channel_open(App& app) {
  const store::Channel* channel = store::channel(app.store(), place(app).channel.value_or(Snowflake{}));
  return channel && is_voice(channel->type);
}

}

std::optional<Snowflake> chat_in_sight(App& app) {
  const bool is_hidden = place(app).home || (is_voice_channel_open(app) && !app.state<CallChat>().is_open);
  return is_hidden ? std::nullopt : place(app).channel;
}

void reveal_chat(App& app) {
  if (is_voice_channel_open(app)) app.state<CallChat>().is_open = true;
}

}
