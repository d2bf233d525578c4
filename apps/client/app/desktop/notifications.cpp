#include "app/desktop/notifications.h"

#include <fmt/format.h>

#include "app/account/own_status.h"
#include "app/account/session.h"
#include "app/desktop/tray.h"
#include "app/messages/chat_sight.h"
#include "app/messages/mention_names.h"
#include "app/navigation.h"
#include "app/sounds.h"
#include "discord/model/flags.h"
#include "discord/model/message_type.h"
#include "local/prefs/notifications.h"
#include "local/prefs/privacy.h"
#include "local/prefs/voice.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/message_words.h"
#include "store/messages.h"
#include "store/names.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "store/users.h"
#include "text/format/system_messages.h"
#include "text/i18n.h"
#include "text/markdown/without_spoilers.h"

namespace app {
namespace {

using namespace discord::model;
using store::Store;

std::string text_of(const Store& store, const Message& message, std::string_view author) {
  if (message.type == message_type::FRIEND_ACCEPTED)
    return std::string(i18n::translate("Accepted your friend request."));
  const bool tells_event = message.type != message_type::AUTOMOD_ACTION;
  if (auto event = format::system_message_text(message, author); event && tells_event) return std::move(*event);
  const std::string_view words = store::words_or_card(message);
  if (words.empty()) return std::string(i18n::translate("Sent an attachment"));
  return mentions_to_plain_text(store, message, markdown::without_spoilers(words));
}

std::string_view author_of(const Store& store, const Message& message) {
  const auto guild = store::guild_of(store, message);
  const std::string_view known = store::nickname_for(store, guild, message.channel_id, message.author.id);
  if (!known.empty()) return known;
  return message.member && !message.member->nick.empty() ? message.member->nick : display_name(message.author);
}

std::string title_of(const Store& store, const Message& message, std::string_view author) {
  const auto guild_id = store::guild_of(store, message);
  const auto* guild = guild_id ? store::guild(store, *guild_id) : nullptr;
  if (!guild) return std::string(author);
  return fmt::format("{} (#{}, {})", author, store::channel_name(store, message.channel_id), guild->name);
}

bool is_worth_telling(App& app, const Message& message) {
  if (message.flags & (message_flag::ONLY_FOR_ME | message_flag::SILENT)) return false;
  if (!store::should_notify(app.store(), message)) return false;
  const Relationship* to_author = store::relationship(app.store(), message.author.id);
  if (to_author && (to_author->type == RelationshipType::Blocked || to_author->user_ignored)) return false;
  return own_status(app) != "dnd";
}

// When a lost or stalled connection is back, the gateway first sends the messages, and then says which of them another
// device has read.
struct NewMessages {
  std::vector<Message> list;
};

void announce(App& app, const Message& message) {
  auto [sounds, shows, title, text] = announcement_of(app, message);
  if (sounds) play_cue(app, SoundCue::Message, app.state<prefs::VoicePrefs>().output_volume / 100);
  if (!shows) return;
  show_notification(app, std::move(title), std::move(text), {message.channel_id, message.id});
}

}

Announcement announcement_of(App& app, const Message& message) {
  if (!is_worth_telling(app, message)) return {};
  const auto& wanted = app.state<prefs::Notifications>();
  const auto& streamer = app.state<prefs::StreamerMode>();
  const bool is_in_view = chat_looked_at(app) == message.channel_id;
  const bool sounds =
      (is_in_view ? wanted.sound_current_channel : wanted.sound_message) && is_audible(app, SoundCue::Message);
  if (is_in_view || !wanted.desktop_notifications || (streamer.streamer_mode && streamer.streamer_no_notifications))
    return {.sounds = sounds};
  const std::string_view author = author_of(app.store(), message);
  return {sounds, true, title_of(app.store(), message, author), text_of(app.store(), message, author)};
}

void notify_message(App& app, const Message& message) {
  app.state<NewMessages>().list.push_back(message);
}

void announce_messages(App& app, toolkit::Context&) {
  if (app.state<Session>().connection != Connection::Connected) return;
  for (const Message& message : std::exchange(app.state<NewMessages>().list, {})) {
    // None: a thread that isn't known yet, or a conversation that another device has closed.
    const Channel* known = store::channel(app.store(), message.channel_id);
    const Snowflake read_to = store::read_up_to(app.store(), known ? *known : Channel{.id = message.channel_id});
    if (message.id > read_to) announce(app, message);
  }
}

void withdraw_notification(App& app, Snowflake message) {
  std::erase_if(app.state<NewMessages>().list, [=](const Message& waiting) { return waiting.id == message; });
  end_notification_of(app, message);
}

}
