#include "discord/model/emoji.h"

#include "base/json/record.h"
#include "base/text/encodings.h"

namespace discord::model {
namespace {

constexpr json::Fields reaction_emoji_fields{
    json::field<&ReactionEmoji::id>("id"),
    json::nullable<&ReactionEmoji::name>("name"),
    json::field<&ReactionEmoji::animated>("animated"),
};

constexpr json::Fields guild_emoji_fields{
    json::field<&GuildEmoji::id>("id"),
    json::nullable<&GuildEmoji::name>("name"),
    json::field<&GuildEmoji::animated>("animated"),
    json::field<&GuildEmoji::available>("available"),
    json::field<&GuildEmoji::managed>("managed"),
};

}

bool usable(const GuildEmoji& emoji) {
  return emoji.id && emoji.available != false;
}

bool same_emoji(const ReactionEmoji& a, const ReactionEmoji& b) {
  return a.id == b.id && (a.id || a.name == b.name);
}

std::string path_segment(const ReactionEmoji& emoji) {
  if (!emoji.id) return text::percent_encode(emoji.name, "-.:_~");
  return text::percent_encode((emoji.name.empty() ? "_" : emoji.name) + ":" + to_string(*emoji.id), "-.:_~");
}

const json::Table ReactionEmoji::table = json::table<reaction_emoji_fields>;
const json::Table GuildEmoji::table = json::table<guild_emoji_fields>;

}
