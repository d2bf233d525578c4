#include "ui/guild_pages/member_search.h"

#include "base/json/reader.h"
#include "discord/model/lenient.h"
#include "store/members.h"
#include "text/format/local_time.h"
#include "ui/moderation/requests.h"
#include "ui/widgets/names.h"

namespace ui::guild_pages {
namespace {

using json::Value;

std::optional<FoundMember> read_member(const Value& found) {
  const Value& member = found["member"];
  auto user = taken<discord::model::User>(member["user"]);
  if (!user) return {};
  FoundMember row{.user = std::move(*user),
                  .nick = std::string(member["nick"].text()),
                  .joined_ms = format::unix_ms_of(member["joined_at"].text()),
                  .invite_code = std::string(found["source_invite_code"].text()),
                  .join_source = taken<uint64_t>(found["join_source_type"])};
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

app::Loaded<FoundMembers> load_found_members(app::App& app, Snowflake guild, const routes::MemberSearch& search,
                                             uint64_t version) {
  const auto take = [guild](app::App& app, Value&& answer, AsOf as_of) -> ApiResult<FoundMembers> {
    if (answer["members"].kind() != json::Kind::List)
      return FoundMembers{.retry_after = std::clamp(taken<double>(answer["retry_after"]).value_or(5), 1., 30.)};
    for (const Value& found : answer["members"].items())
      moderation::take_found_member(app, guild, found["member"], as_of);
    return FoundMembers{found_members(answer), taken<uint64_t>(answer["total_result_count"]).value_or(0)};
  };
  const auto found = app::load(app, routes::search_members(guild, search), take, version);
  if (!found) return found;
  const auto has_left = [&](const FoundMember& member) { return store::has_left(app.store(), guild, member.user.id); };
  found->total -= std::min<uint64_t>(found->total, std::erase_if(found->members, has_left));
  return found;
}

}
