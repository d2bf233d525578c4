#include "ui/chat/message/spoken_message.h"

#include "discord/model/message_type.h"
#include "store/message_words.h"
#include "text/format/time_texts.h"
#include "toolkit/groups.h"
#include "ui/chat/cards/poll_card.h"
#include "ui/chat/message/reply_preview.h"
#include "ui/chat/notices/system_lines.h"
#include "ui/embeds/components.h"
#include "ui/embeds/embed_list.h"
#include "ui/rich_text/spoilers.h"
#include "ui/rich_text/spoken_text.h"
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

// Screen readers have names for emoji in their own language.
std::string spoken_reaction(const Reaction& reaction) {
  return reaction.emoji.name + " " + std::to_string(reaction.count);
}

void add_embed(App& app, Sentence& sentence, const Message& message, const Embed& embed) {
  const auto add = [&](std::string_view written) { sentence.add(rich_text::spoken_text(app, message, written)); };
  if (embed.author) sentence.add(embed.author->name);
  add(embed.title);
  add(embed.description);
  for (const EmbedField& field : embed.fields) {
    add(field.name);
    add(field.value);
  }
}

void add_cards(App& app, Sentence& sentence, const Message& message) {
  for (const Attachment& file : message.attachments) {
    const bool is_covered = is_spoiler(file) && !rich_text::is_revealed(app, file.id, 0);
    sentence.add(is_covered                 ? std::string(i18n::translate("SPOILER"))
                 : file.description.empty() ? name_of(file)
                                            : file.description);
  }
  for (const auto& sticker : message.sticker_items) sentence.add(sticker.name);
  if (message.poll) {
    if (!message.content.empty()) sentence.add(message.poll->question.text);  // otherwise it was part of the text
    for (const PollAnswer& answer : message.poll->answers) sentence.add(spoken_answer(*message.poll, answer));
  }
  for (const embeds::EmbedGroup& group : embeds::group_embeds(message.embeds))
    if (!embeds::is_covered(app, message, group)) add_embed(app, sentence, message, *group.first);
  const char* const told = store::words_of(message).data();
  for (const std::string_view text : embeds::texts_in_sight(app, message))
    if (text.data() != told) sentence.add(rich_text::spoken_text(app, message, text));
}

}

std::string spoken_message(App& app, const Message& message) {
  Sentence sentence;
  if (const auto event = system_sentence(app, message)) {
    sentence.add(*event);
  } else {
    sentence.add(author_name(app.store(), message));
    sentence.add(rich_text::spoken_text(app, message, store::words_of(message)));
    if (message.type == message_type::REPLY)
      sentence.add(spoken_answered(app, message));  // listeners who skim the list hear what is new first
  }
  add_cards(app, sentence, message);
  for (const Reaction& reaction : message.reactions) sentence.add(spoken_reaction(reaction));
  sentence.add(format::message_time(message.timestamp));
  if (message.pending) sentence.add(i18n::translate("Pending"));
  if (!message.edited_timestamp.empty()) sentence.add(i18n::translate("(edited)"));
  return sentence.take();
}

void tell_message_with_next(App& app, Ui& ui, const Message& message) {
  if (has_listener(ui.ctx())) name_next(ui, spoken_message(app, message));
}

}
