#include "ui/guild_pages/member_search.h"

#include "base/json/reader.h"
#include "discord/model/lenient.h"
#include "text/format/local_time.h"
#include "ui/moderation/requests.h"

namespace ui::guild_pages {
namespace {

using json::Value;

std::optional<FoundMember> read_member(const Value& found) {
  const Value& member = found["member"];
  auto user = discord::model::taken<discord::model::User>(member["user"]);
  if (!user) return {};
  FoundMember row{.user = std::move(*user),
                  .nick = std::string(member["nick"].text()),
                  .joined_ms = format::unix_ms_of(member["joined_at"].text()),
                  .invite_code = std::string(found["source_invite_code"].text()),
                  .join_source = discord::model::taken<uint64_t>(found["join_source_type"])};
  for (const Value& role : member["roles"].items())
    if (const auto id = discord::model::id_from(role)) row.roles.push_back(*id);
  return row;
}

}

std::vector<FoundMember> found_members(const Value& answer) {
  std::vector<FoundMember> members;
  for (const Value& found : answer["members"].items())
    if (auto member = read_member(found)) members.push_back(std::move(*member));
  return members;
}

size_t drop_removed(app::App& app, discord::model::Snowflake guild, std::vector<FoundMember>& members) {
  const auto& removed = app.state<moderation::Removed>().members;
  return std::erase_if(members, [&](const FoundMember& member) { return removed.contains({guild, member.user.id}); });
}

}
