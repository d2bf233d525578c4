#include "store/message_words.h"

#include "base/text/characters.h"

namespace store {
namespace {

using discord::model::Component, discord::model::Message;

void add_texts(const std::vector<Component>& components, std::vector<std::string_view>& texts) {
  for (const Component& component : components) {
    texts.push_back(component.content);
    add_texts(component.components, texts);
  }
}

std::string_view first_words(const std::vector<Component>& components) {
  for (const Component& component : components) {
    if (component.spoiler) continue;
    if (!component.content.empty()) return component.content;
    if (const std::string_view inner = first_words(component.components); !inner.empty()) return inner;
  }
  return {};
}

}

std::string_view words_of(const Message& message) {
  if (!text::trim(message.content).empty()) return message.content;
  if (message.poll) return message.poll->question.text;
  return message.message_snapshots.empty() ? first_words(message.components)
                                           : words_of(message.message_snapshots.front().message);
}

std::string_view words_or_card(const Message& message) {
  if (const std::string_view words = words_of(message); !text::trim(words).empty()) return words;
  for (const auto& embed : message.embeds)
    for (const std::string* words : {&embed.title, &embed.description, embed.author ? &embed.author->name : nullptr,
                                     embed.fields.empty() ? nullptr : &embed.fields.front().name})
      if (words && !text::trim(*words).empty()) return *words;
  return {};
}

std::vector<std::string_view> card_texts(const Message& message) {
  std::vector<std::string_view> texts;
  for (const auto& embed : message.embeds) {
    if (embed.type != "rich") continue;  // the service adds the others to links
    if (embed.author) texts.push_back(embed.author->name);
    texts.insert(texts.end(), {embed.title, embed.description});
    for (const auto& field : embed.fields) texts.insert(texts.end(), {field.name, field.value});
    if (embed.footer) texts.push_back(embed.footer->text);
  }
  add_texts(message.components, texts);
  return texts;
}

}
