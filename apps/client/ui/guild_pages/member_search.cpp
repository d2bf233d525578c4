#include "ui/guild_pages/member_search.h"

#include "base/json/reader.h"
#include "base/text/characters.h"
#include "text/format/local_time.h"

namespace ui::guild_pages {
namespace {

using json::list, json::object, json::Value;

constexpr uint32_t OLDEST_FIRST = 2;

Value selection(std::string_view text) {
  constexpr size_t SHORTEST_ID = 15;
  if (text.empty()) return object({});
  const bool is_id = text.size() >= SHORTEST_ID && text.find_first_not_of("0123456789") == text.npos;
  return object({{is_id ? "user_id" : "usernames", object({{"or_query", list({text})}})}});
}

std::optional<FoundMember> read_member(const Value& found) {
  const Value& member = found["member"];
  auto user = member["user"].as<discord::model::User>();
  if (!user) return {};
  FoundMember row{.user = std::move(*user),
                  .nick = std::string(member["nick"].text()),
                  .joined_ms = format::unix_ms_of(member["joined_at"].text()),
                  .invite_code = std::string(found["source_invite_code"].text()),
                  .join_source = found["join_source_type"].whole()};
  for (const Value& role : member["roles"].items())
    if (const auto id = discord::model::id_from(role)) row.roles.push_back(*id);
  return row;
}

}

Value member_search_body(const MemberQuery& query) {
  Value body = object({{"limit", query.limit},
                       {"sort", query.sort},
                       {"or_query", object({})},
                       {"and_query", selection(text::trim(query.text))}});
  if (const FoundMember* last = query.last_shown; last && query.sort <= OLDEST_FIRST)
    body.set(query.sort == OLDEST_FIRST ? "after" : "before",
             object({{"guild_joined_at", last->joined_ms.value_or(0)}, {"user_id", last->user.id}}));
  return body;
}

std::vector<FoundMember> found_members(const Value& answer) {
  std::vector<FoundMember> members;
  for (const Value& found : answer["members"].items())
    if (auto member = read_member(found)) members.push_back(std::move(*member));
  return members;
}

}
