#include "store/message_words.h"

#include "base/text/characters.h"

namespace store {

std::string_view words_of(const discord::model::Message& message) {
  if (!text::trim(message.content).empty()) return message.content;
  if (message.poll) return message.poll->question.text;
  return message.message_snapshots.empty() ? std::string_view() : message.message_snapshots.front().message.content;
}

}
