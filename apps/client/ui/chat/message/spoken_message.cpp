#include "ui/chat/message/spoken_message.h"

#include "store/messages.h"
#include "store/names.h"
#include "text/format/time_texts.h"
#include "text/markdown/markdown.h"
#include "toolkit/groups.h"
#include "ui/chat/cards/poll_card.h"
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

// What somebody reads, without the marks of its look.
struct Words {
  std::string text;

  void operator()(const markdown::Text& span) { text += span.text; }
  void operator()(const markdown::Link& span) { text += span.text; }
  void operator()(const markdown::Emoji& span) { text += span.text; }
  void operator()(const markdown::MassMention& span) { text += span.text; }
  void operator()(const markdown::SlashCommand& span) { text += "/" + span.name; }
  void operator()(const markdown::GuildNav& span) { text += i18n::translate(span.label); }
  void operator()(const markdown::Timestamp& span) { text += format::timestamp_tag(span.seconds, span.style); }
  void operator()(const auto&) {}  // names stand for the rest

  void operator()(const markdown::CodeBlock& block) { text += block.code; }
  void operator()(const markdown::Line& line) {
    for (const markdown::Span& span : line.spans) std::visit(*this, span);
  }
};

std::string without_marks(std::string_view written) {
  Words words;
  for (const markdown::Block& block : markdown::parse(written)) {
    if (!words.text.empty()) words.text += '\n';
    std::visit(words, block);
  }
  return std::move(words.text);
}

std::string answered_author(App& app, const Message& reply) {
  const Message* answered = reply.referenced_message.get();
  if (!answered && reply.message_reference && reply.message_reference->message_id)
    answered = store::message(app.store(), reply.channel_id, *reply.message_reference->message_id);
  if (!answered || !reply.message_reference) return {};
  return i18n::translate_format("Replying to {name}", {{"name", author_name(app.store(), *answered)}});
}

// Speech has names for emoji in its own language.
std::string spoken_reaction(const Reaction& reaction) {
  return reaction.emoji.name + " " + std::to_string(reaction.count);
}

void add_embed(App& app, Sentence& sentence, const Message& message, const Embed& embed) {
  const auto add = [&](std::string_view written) {
    sentence.add(without_marks(rich_text::preview_text(app, message, written)));
  };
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
    const bool is_covered = file.filename.starts_with("SPOILER_");
    sentence.add(is_covered                 ? i18n::translate("SPOILER")
                 : file.description.empty() ? std::string_view(file.filename)
                                            : file.description);
  }
  for (const auto& sticker : message.sticker_items) sentence.add(sticker.name);
  if (message.poll) {
    if (!message.content.empty()) sentence.add(message.poll->question.text);  // else it was among the words
    for (const PollAnswer& answer : message.poll->answers) sentence.add(spoken_answer(*message.poll, answer));
  }
  for (const Embed& embed : message.embeds) add_embed(app, sentence, message, embed);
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
    sentence.add(without_marks(rich_text::preview_text(app, message)));
  }
  add_cards(app, sentence, message);
  for (const Reaction& reaction : message.reactions) sentence.add(spoken_reaction(reaction));
  sentence.add(format::message_time(message.timestamp));
  if (!message.edited_timestamp.empty()) sentence.add(i18n::translate("(edited)"));
  return sentence.take();
}

void tell_message_with_next(App& app, Ui& ui, const Message& message) {
  if (has_listener(ui.ctx())) name_next(ui, i18n::translate("Jump"), spoken_message(app, message));
}

}
