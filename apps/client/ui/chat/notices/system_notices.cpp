#include "ui/chat/notices/system_notices.h"

#include "app/messages/message_actions.h"
#include "app/navigation.h"
#include "app/people/profiles.h"
#include "base/text/characters.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/sentence.h"
#include "ui/chat/cards/thread_summary.h"
#include "ui/chat/header/pins.h"
#include "ui/chat/message/author.h"
#include "ui/chat/notices/send_states.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/buttons.h"

namespace ui::chat {
namespace {

// Draws the pieces of one sentence. All spaces are part of the texts.
struct Sentence {
  Ui& ui;
  float size;

  void plain(std::string_view text) const {
    ui.label(Text(text).font(fonts::plain(size)).colour(palette::current().text_muted));
  }
  void strong(std::string_view text) const {
    ui.label(Text(text).font(fonts::medium(size)).colour(palette::current().header_primary));
  }
  Response link(std::string_view text) const {
    return inline_link(ui, text, fonts::medium(size), palette::current().header_primary);
  }
};

void draw_sentence(Ui& ui, const Message& message, const char* english,
                   FunctionRef<void(const Sentence&, std::string_view)> draw_gap, float size = fonts::chat_size()) {
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {0, 2};
    const Sentence sentence{ui, size};
    for (const auto& [text, gap] : i18n::pieces_of(english)) gap ? draw_gap(sentence, text) : sentence.plain(text);
    draw_message_time(ui, message);
  });
}

struct Friend {
  std::string name;
  const User* user = nullptr;
};

Friend other_person(App& app, const Message& message, bool i_accepted) {
  const User* author = i_accepted ? nullptr : &store::author(app.store(), message);
  const Channel* channel = store::channel(app.store(), message.channel_id);
  if (channel && channel->type == ChannelType::Dm)
    return {std::string(store::channel_display_name(app.store(), *channel)),
            channel->recipients.empty() ? author : &channel->recipients.front()};
  return {std::string(author ? display_name(*author) : i18n::translate("Someone")), author};
}

void draw_pinned_message(App& app, const Sentence& sentence, const Message& message) {
  const auto pinned = message.message_reference ? message.message_reference->message_id : std::nullopt;
  const std::string_view a_message = i18n::translate("a message");
  if (!pinned)
    sentence.strong(a_message);
  else if (sentence.link(a_message).clicked())
    app.later([channel = message.channel_id, id = *pinned](App& app) { app::jump_to_message(app, channel, id); });
}

void draw_all_pins(App& app, const Sentence& sentence, const Message& message) {
  if (sentence.link(i18n::translate("pinned messages")).clicked())
    app.later([channel = message.channel_id](App& app) { pins::open(app, channel); });
}

}

void draw_pin_notice(App& app, Ui& ui, const Message& message) {
  constexpr float SIZE = 16;  // independent of the chat's text size
  const auto draw_gap = [&](const Sentence& sentence, std::string_view gap) {
    if (gap == "author") draw_author_link(app, sentence.ui, message, SIZE);
    if (gap == "message") draw_pinned_message(app, sentence, message);
    if (gap == "pins") draw_all_pins(app, sentence, message);
  };
  draw_sentence(ui, message, "{author} pinned {message} to this channel. See all {pins}.", draw_gap, SIZE);
}

void draw_thread_notice(App& app, Ui& ui, const Message& message) {
  const auto thread = message.message_reference ? message.message_reference->channel_id : std::nullopt;
  const std::string name = message.content.empty() ? std::string(i18n::translate("a thread")) : message.content;
  draw_sentence(ui, message, "{author} started a thread: {thread}. See all {threads}.",
                [&](const Sentence& sentence, std::string_view gap) {
                  if (gap == "author") draw_author_link(app, sentence.ui, message);
                  if (gap == "threads") sentence.strong(i18n::translate("threads"));
                  if (gap != "thread") return;
                  if (!thread)
                    sentence.strong(name);
                  else if (sentence.link(name).clicked())
                    app.later([id = *thread](App& app) { app::go_to_channel(app, id); });
                });
  ui.space(-1);
  draw_thread_summary(app, ui, thread, name);
}

void draw_poll_notice(App& app, Ui& ui, const Message& message, std::string_view question) {
  draw_sentence(ui, message, "{author}’s poll {question} has closed.",
                [&](const Sentence& sentence, std::string_view gap) {
                  gap == "question" ? sentence.strong(question) : draw_author_link(app, sentence.ui, message);
                });
}

void draw_friend_notice(App& app, Ui& ui, const Message& message) {
  const bool i_accepted = store::is_me(app.store(), message.author.id);
  const Friend other = other_person(app, message, i_accepted);
  const std::string_view note = text::trim(message.content);
  const char* const text = i_accepted     ? note.empty() ? "You accepted {name}’s friend request."
                                                         : "You accepted {name}’s friend request. They said: {note}"
                           : note.empty() ? "{name} accepted your friend request."
                                          : "{name} accepted your friend request. You said: {note}";
  draw_sentence(ui, message, text, [&](const Sentence& sentence, std::string_view gap) {
    if (gap == "note") return sentence.strong(note);
    const Response name = sentence.link(other.name);
    if (other.user && name.hovered()) app::prefetch_profile(app, other.user->id);
    if (other.user && name.clicked()) {
      const Vec2 at = name.pointer_pos().value_or(Vec2{name.rect.min.x, name.rect.max.y}) + Vec2{12, -40};
      app.later([at, user = *other.user](App& app) { profile::toggle_user_popout(app, user, {}, at); });
    }
  });
}

}
