#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "discord/model/server_template.h"
#include "discord/routes/route.h"

namespace discord::routes {

// The channels and roles that a new server starts with.
enum class GuildTemplate : uint8_t { Empty, Gaming, Friends, StudyGroup, SchoolClub, LocalCommunity, Creators };

struct NewGuild {
  GuildTemplate from = GuildTemplate::Empty;
  std::string name;
  std::string icon;  // a data address; empty: none
};

Route<json::Value> create_guild(const NewGuild&);

// A guild has at most one template of its own.
Route<std::vector<ServerTemplate>> server_templates(Snowflake guild);
struct TemplateTexts {
  std::string name, description;
  bool operator==(const TemplateTexts&) const = default;
};
Route<ServerTemplate> create_template(Snowflake guild, const TemplateTexts&);
Route<ServerTemplate> change_template(Snowflake guild, std::string_view code, const TemplateTexts& before,
                                      const TemplateTexts& after);
Route<ServerTemplate> sync_template(Snowflake guild, std::string_view code);
Route<> delete_template(Snowflake guild, std::string_view code);

}
