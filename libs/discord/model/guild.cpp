#include "discord/model/guild.h"

#include <algorithm>

#include "base/json/record.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

template <class T> bool read_list_or_text(json::Reader& reader, std::vector<T>& list) {
  list.clear();
  if (reader.null()) return true;
  if (reader.next() == json::Kind::List) return read(reader, list);
  if (reader.next() != json::Kind::Text) return reader.wrong_type("a list, or its JSON text");
  std::string text;
  if (!read(reader, text)) return false;
  json::Reader inner = json::lenient(text);
  return (read(inner, list) && inner.finish()) || reader.fail(inner.error().text);
}

template <auto Member> constexpr json::Field<Guild> list_or_text(std::string_view key) {
  return {key, [](json::Reader& reader, Guild& guild) { return read_list_or_text(reader, guild.*Member); }, nullptr};
}

}

constexpr json::Fields guild_tag_fields{
    json::nullable<&GuildTag::tag>("tag"),
    json::nullable<&GuildTag::badge>("badge"),
};

constexpr json::Fields guild_fields{
    json::field<&Guild::id>("id"),
    json::field<&Guild::name>("name"),
    json::nullable<&Guild::icon>("icon"),
    json::field<&Guild::owner_id>("owner_id"),
    list_or_text<&Guild::roles>("roles"),
    list_or_text<&Guild::emojis>("emojis"),
    list_or_text<&Guild::stickers>("stickers"),
    list_or_text<&Guild::channels>("channels"),
    json::field<&Guild::unavailable>("unavailable"),
    json::nullable<&Guild::banner>("banner"),
    json::field<&Guild::premium_tier>("premium_tier"),
    json::field<&Guild::premium_subscription_count>("premium_subscription_count"),
    json::field<&Guild::premium_progress_bar_enabled>("premium_progress_bar_enabled"),
    json::nullable<&Guild::features>("features"),
    json::field<&Guild::boost_features>("boost_features"),
    json::field<&Guild::profile>("profile"),
    json::field<&Guild::member_count>("member_count"),
};

namespace {

// One element that can't be read doesn't cost the others.
template <class T> bool take_list(json::Reader& reader, std::vector<T>& list) {
  if (reader.next() == json::Kind::Text) {
    std::string text;
    if (!read(reader, text)) return false;
    json::Reader inner = json::lenient(text);
    return inner.next() == json::Kind::List && take_list(inner, list);
  }
  if (take(reader, list)) return true;
  if (reader.next() != json::Kind::List) return false;
  list.clear();
  for (json::Items item(reader); item.next();)
    if (!take(reader, list.emplace_back())) list.pop_back();
  return true;
}

struct Taken {
  std::string_view key;
  bool (*take)(json::Reader&, Guild&);
};
template <auto Member> bool take_member(json::Reader& reader, Guild& guild) {
  return take(reader, guild.*Member);
}
template <auto Member> bool take_members(json::Reader& reader, Guild& guild) {
  return take_list(reader, guild.*Member);
}
constexpr Taken TAKEN[] = {
    {"name", take_member<&Guild::name>},
    {"icon", take_member<&Guild::icon>},
    {"owner_id", take_member<&Guild::owner_id>},
    {"roles", take_members<&Guild::roles>},
    {"emojis", take_members<&Guild::emojis>},
    {"stickers", take_members<&Guild::stickers>},
    {"channels", take_members<&Guild::channels>},
    {"unavailable", take_member<&Guild::unavailable>},
    {"banner", take_member<&Guild::banner>},
    {"premium_tier", take_member<&Guild::premium_tier>},
    {"premium_subscription_count", take_member<&Guild::premium_subscription_count>},
    {"premium_progress_bar_enabled", take_member<&Guild::premium_progress_bar_enabled>},
    {"features", take_member<&Guild::features>},
    {"boost_features", take_member<&Guild::boost_features>},
    {"premium_features", take_member<&Guild::boost_features>},  // its name in updates
    {"profile", take_member<&Guild::profile>},
    {"member_count", take_member<&Guild::member_count>},
};

}

bool has_feature(const Guild& guild, std::string_view exact) {
  return std::ranges::find(guild.features, exact) != guild.features.end();
}

bool apply_field(Guild& guild, std::string_view key, json::Reader& reader) {
  const auto taken = std::ranges::find(TAKEN, key, &Taken::key);
  return taken != std::end(TAKEN) && taken->take(reader, guild);
}

void apply_partial(Guild& guild, json::Reader& reader) {
  for (json::Members member(reader); member.next();) apply_field(guild, member.key, reader);
}

bool read(json::Reader& reader, GuildTag& tag) {
  return guild_tag_fields.read(reader, tag, "GuildTag");
}

bool read(json::Reader& reader, Guild& guild) {
  return guild_fields.read(reader, guild, "Guild");
}

}
