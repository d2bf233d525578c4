#include "discord/model/guild.h"

#include <algorithm>

#include "base/json/record.h"

namespace discord::model {
namespace {

template <class T> bool read_list_or_text(json::Reader& reader, std::vector<T>& list) {
  if (reader.next() == json::Kind::List) return read(reader, list);
  if (reader.next() != json::Kind::Text) return reader.wrong_type("a list, or its JSON text");
  const json::Value text = reader.value();  // value() doesn't shorten it, unlike a read into a text
  if (reader.failed()) return false;
  json::Reader inner = json::lenient(text.text());
  return (read(inner, list) && inner.finish()) || reader.fail(inner.error());
}

// An update is read into the guild that we have, so a value that can't be read must leave its member as it was.
template <auto Member, class Read> bool replace(json::Reader& reader, Guild& guild, Read read_value) {
  std::remove_reference_t<decltype(guild.*Member)> fresh{};
  if (!reader.null() && !read_value(fresh)) return false;
  guild.*Member = std::move(fresh);
  return true;
}

template <auto Member> constexpr json::Field<Guild> plain(std::string_view key) {
  return {key, [](json::Reader& reader, Guild& guild) {
            return replace<Member>(reader, guild, [&](auto& value) { return read(reader, value); });
          }};
}

template <auto Member> constexpr json::Field<Guild> list_or_text(std::string_view key) {
  return {key, [](json::Reader& reader, Guild& guild) {
            return replace<Member>(reader, guild, [&](auto& list) { return read_list_or_text(reader, list); });
          }};
}

constexpr json::Fields guild_tag_fields{
    json::nullable<&GuildTag::tag>("tag"),
    json::nullable<&GuildTag::badge>("badge"),
};

constexpr json::Fields guild_fields{
    json::field<&Guild::id>("id"),
    plain<&Guild::name>("name"),
    plain<&Guild::icon>("icon"),
    plain<&Guild::owner_id>("owner_id"),
    list_or_text<&Guild::roles>("roles"),
    list_or_text<&Guild::emojis>("emojis"),
    list_or_text<&Guild::stickers>("stickers"),
    list_or_text<&Guild::channels>("channels"),
    plain<&Guild::unavailable>("unavailable"),
    plain<&Guild::banner>("banner"),
    plain<&Guild::premium_tier>("premium_tier"),
    plain<&Guild::premium_subscription_count>("premium_subscription_count"),
    plain<&Guild::premium_progress_bar_enabled>("premium_progress_bar_enabled"),
    plain<&Guild::features>("features"),
    plain<&Guild::boost_features>("boost_features"),
    plain<&Guild::profile>("profile"),
    plain<&Guild::member_count>("member_count"),
    plain<&Guild::default_message_notifications>("default_message_notifications"),
};

}

bool has_feature(const Guild& guild, std::string_view exact) {
  return std::ranges::find(guild.features, exact) != guild.features.end();
}

bool apply_field(Guild& guild, std::string_view key, json::Reader& reader) {
  if (key == "premium_features") key = "boost_features";  // its name in updates
  const auto field = std::ranges::find(guild_fields.fields, key, &json::Field<Guild>::key);
  if (field == std::end(guild_fields.fields) || key == "id") return false;
  json::Reader ahead = json::lenient(reader);
  if (!field->read(ahead, guild)) return false;
  reader = std::move(ahead);
  return true;
}

void apply_partial(Guild& guild, json::Reader& reader) {
  for (json::Members member(reader); member.next();) apply_field(guild, member.key, reader);
}

const json::Table GuildTag::table = json::table<guild_tag_fields>;
const json::Table Guild::table = json::table<guild_fields>;

}
