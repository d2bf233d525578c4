#include "ui/chat/message/spoken_message.h"

#include "store/messages.h"
#include "store/names.h"
#include "text/emoji/emoji.h"
#include "text/format/time_texts.h"
#include "ui/chat/notices/system_lines.h"
#include "ui/rich_text/preview_text.h"
#include "ui/widgets/author_look.h"

namespace ui::chat {
namespace {

class Sentence {
 public:
  void add(std::string_view part) {
    if (part.empty()) return;
    if (!text_.empty()) text_ += ", ";
    text_ += part;
  }
  std::string take() { return std::move(text_); }

 private:
  std::string text_;
};

std::string answered_author(App& app, const Message& reply) {
  const Message* answered = reply.referenced_message.get();
  if (!answered && reply.message_reference && reply.message_reference->message_id)
    answered = store::message(app.store(), reply.channel_id, *reply.message_reference->message_id);
  if (!answered || !reply.message_reference) return {};
  return i18n::translate_format("Replying to {name}", {{"name", author_name(app.store(), *answered)}});
}

std::string spoken_reaction(const Reaction& reaction) {
  const auto shortcode = reaction.emoji.id ? std::nullopt : emoji::shortcode_for(reaction.emoji.name);
  return std::string(shortcode.value_or(reaction.emoji.name)) + " " + std::to_string(reaction.count);
}

void add_cards(Sentence& sentence, const Message& message) {
  for (const Attachment& file : message.attachments) {
    const bool is_covered = file.filename.starts_with("SPOILER_");
    sentence.add(is_covered                 ? i18n::translate("SPOILER")
                 : file.description.empty() ? std::string_view(file.filename)
                                            : file.description);
  }
  for (const auto& sticker : message.sticker_items) sentence.add(sticker.name);
  if (message.poll) sentence.add(message.poll->question.text);
  for (const Embed& embed : message.embeds) sentence.add(embed.title);
}

}

std::string spoken_message(App& app, const Message& message) {
  const std::string_view author = author_name(app.store(), message);
  Sentence sentence;
  if (auto event = system_message_text(message, author)) {
    sentence.add(*event);
  } else {
    sentence.add(author);
    sentence.add(answered_author(app, message));
    sentence.add(rich_text::preview_text(app, message));
  }
  add_cards(sentence, message);
  for (const Reaction& reaction : message.reactions) sentence.add(spoken_reaction(reaction));
  sentence.add(format::message_time(message.timestamp));
  if (!message.edited_timestamp.empty()) sentence.add(i18n::translate("(edited)"));
  return sentence.take();
}

}
