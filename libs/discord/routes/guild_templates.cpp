/*
 * Builds the requests that create a server, and those that list, make, change, sync and delete its
 * templates. For a new server, the chosen GuildTemplate becomes a Plan, whose categories are
 * flattened into one list of channels tied together by temporary ids. Those ids come from the
 * order in the plan, so moving an entry there renumbers the ones after it. The texts of a template
 * take the same way through fields_of when it is made and when it is changed.
 */
#include "discord/routes/guild_templates.h"

#include <vector>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "discord/model/channel.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

// The views point at string literals in plan_of, so a Plan can be returned and copied without
// owning its names.
struct Category {
  std::string_view name;
  // The type of the channels inside. The category itself is sent as ChannelType::Category.
  ChannelType holds;
  std::vector<std::string_view> channels;
};

struct Plan {
  std::string_view code;  // of the service's public template
  std::vector<Category> categories;
};

// The order of categories and names is the order in which create_guild sends them. Empty leaves
// the switch and gets the last return: a code, but no categories.
Plan plan_of(GuildTemplate from) {
  using Names = std::vector<std::string_view>;
  const auto information = [](Names names) { return Category{"Information", ChannelType::Text, std::move(names)}; };
  const auto text = [](Names names) { return Category{"Text Channels", ChannelType::Text, std::move(names)}; };
  const auto voice = [](Names names) { return Category{"Voice Channels", ChannelType::Voice, std::move(names)}; };
  switch (from) {
  case GuildTemplate::Empty:
    break;
  case GuildTemplate::Gaming:
    return {"hvtBQMfw6uSJ", {text({"general", "clips-and-highlights"}), voice({"Lobby", "Gaming"})}};
  case GuildTemplate::Friends:
    return {"hgM48av5Q69A", {text({"general", "games", "music"}), voice({"Lounge", "Stream Room"})}};
  case GuildTemplate::StudyGroup:
    return {"FbwUwRp4j8Es",
            {information({"welcome-and-rules", "notes-resources"}),
             text({"general", "homework-help", "session-planning", "off-topic"}),
             voice({"Lounge", "Study Room 1", "Study Room 2"})}};
  case GuildTemplate::SchoolClub:
    return {"Ctg7PUHcQmZu",
            {information({"welcome-and-rules", "announcements", "resources"}),
             text({"general", "meeting-plans", "off-topic"}), voice({"Lounge", "Meeting Room 1", "Meeting Room 2"})}};
  case GuildTemplate::LocalCommunity:
    return {"64UDvRNCC52Y",
            {information({"welcome-and-rules", "announcements", "resources"}),
             text({"general", "meeting-plans", "off-topic"}), voice({"Lounge", "Meeting Room"})}};
  case GuildTemplate::Creators:
    return {"6exdzMgjZgah",
            {information({"welcome-and-rules", "announcements"}), text({"general", "events", "ideas-and-feedback"}),
             voice({"Lounge", "Community Hangout", "Stream Room"})}};
  }
  return {"2TffvPucqHkN", {}};
}

// Both texts are trimmed here, so two versions that differ only in the space around them compare
// as equal in change_template.
Value fields_of(const TemplateTexts& texts) {
  return object({{"name", text::trim(texts.name)}, {"description", text::trim(texts.description)}});
}

// Sent for a school club only. Permissions are decimal text, while the colour is a plain number:
// 0x2ECC71 goes out as 3066993.
std::vector<Value> club_roles() {
  return {object({{"id", "00"}, {"name", "@everyone"}, {"permissions", "1720707884502593"}}),
          object({{"id", "01"},
                  {"name", "officers (example)"},
                  {"mentionable", true},
                  {"hoist", true},
                  {"permissions", "1720709360909911"},
                  {"color", 0x2ECC71}})};
}

}

// The ids are valid in this request only: a digit for the category, and one for the place in it.
Route<json::Value> create_guild(const NewGuild& guild) {
  const Plan plan = plan_of(guild.from);
  std::vector<Value> channels;
  // Stays null when the plan has no channel of that name, as with Empty.
  Value general;
  // For Gaming, the text category is "00" with channels "01" and "02", and the voice category is
  // "10" with "11" and "12". Places start at 1 because 0 is the category's own. An id keeps two
  // digits only up to nine channels in a category and ten categories.
  for (size_t tens = 0; const Category& category : plan.categories) {
    const std::string parent = fmt::format("{}0", tens);
    // A category goes in ahead of its channels, which name it as their parent.
    channels.push_back(object(
        {{"id", parent}, {"parent_id", nullptr}, {"name", category.name}, {"type", int(ChannelType::Category)}}));
    for (size_t place = 1; const std::string_view name : category.channels) {
      const std::string id = fmt::format("{}{}", tens, place++);
      channels.push_back(object({{"id", id}, {"parent_id", parent}, {"name", name}, {"type", int(category.holds)}}));
      // The id is only known here, while the channels are numbered. System messages then go to
      // this channel.
      if (name == "general") general = id;
    }
    ++tens;
  }
  Value body = object({{"name", guild.name},
                       {"icon", null_if_empty(guild.icon)},
                       {"channels", Value(std::move(channels))},
                       {"system_channel_id", general},
                       {"guild_template_code", plan.code}});
  // For the other templates the field is left out altogether, not sent as null.
  if (guild.from == GuildTemplate::SchoolClub) body.set("roles", club_roles());
  return {Post, path("/guilds"), std::move(body)};
}

Route<std::vector<ServerTemplate>> server_templates(Snowflake guild) {
  return {Get, path("/guilds/{}/templates", guild)};
}

Route<ServerTemplate> create_template(Snowflake guild, const TemplateTexts& texts) {
  return {Post, path("/guilds/{}/templates", guild), fields_of(texts)};
}

Route<ServerTemplate> change_template(Snowflake guild, std::string_view code, const TemplateTexts& before,
                                      const TemplateTexts& after) {
  return {Patch, path("/guilds/{}/templates/{}", guild, code), changed_fields(fields_of(before), fields_of(after))};
}

Route<ServerTemplate> sync_template(Snowflake guild, std::string_view code) {
  return {Put, path("/guilds/{}/templates/{}", guild, code)};
}

Route<> delete_template(Snowflake guild, std::string_view code) {
  return {Delete, path("/guilds/{}/templates/{}", guild, code)};
}

}
