#include "discord/routes/polls.h"

#include "base/text/characters.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

Value fields_of(const PollMedia& answer) {
  Value media = object({{"text", text::trim(answer.text)}});
  if (const auto& emoji = answer.emoji)
    media.set("emoji", emoji->id ? object({{"id", emoji->id}, {"name", emoji->name}, {"animated", emoji->animated}})
                                 : object({{"name", emoji->name}}));
  return object({{"poll_media", std::move(media)}});
}

}

Route<> create_poll(Snowflake channel, const NewPoll& poll, Snowflake nonce) {
  Value answers = list();
  for (const PollMedia& answer : poll.answers)
    if (!text::trim(answer.text).empty()) answers.push(fields_of(answer));
  const Value fields = object({{"question", object({{"text", text::trim(poll.question)}})},
                               {"answers", std::move(answers)},
                               {"duration", poll.duration_hours},
                               {"allow_multiselect", poll.allow_multiselect},
                               {"layout_type", 1}});
  return {Post, path("/channels/{}/messages", channel), object({{"content", ""}, {"nonce", nonce}, {"poll", fields}})};
}

}
