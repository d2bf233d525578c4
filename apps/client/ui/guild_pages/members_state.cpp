#include "ui/guild_pages/members_state.h"

#include <algorithm>

#include "app/requests.h"
#include "base/json/reader.h"
#include "base/text/characters.h"
#include "discord/model/lenient.h"
#include "discord/routes/members.h"
#include "store/members.h"
#include "store/users.h"

namespace ui::guild_pages {
namespace {

constexpr uint32_t AT_ONCE = 250, AT_MOST = 1000;

// The store gets the members that were found, so that their profiles can be opened.
void teach_store(App& app, Snowflake guild, const json::Value& answer, AsOf as_of) {
  for (const json::Value& found : answer["members"].items()) {
    if (!found["member"].has("user")) continue;
    json::Reader member = json::lenient(found["member"]);
    store::apply_member_update(app.store(), guild, member, as_of);
  }
}

void take_answer(App& app, MemberSearch& search, const json::Value& answer, AsOf as_of, bool more, bool appends) {
  constexpr uint64_t STILL_INDEXING = 110000;
  if (!answer.has("members") && taken<uint64_t>(answer["code"]) == STILL_INDEXING) {
    search.retry_at = app.ctx().input().time + std::clamp(taken<double>(answer["retry_after"]).value_or(5), 1., 30.);
    return;
  }
  const size_t before = more ? search.members.size() : 0;
  if (!appends) search.members.clear();
  if (!more) search.page = 0;
  teach_store(app, search.guild_id, answer, as_of);
  for (FoundMember& found : found_members(answer)) {
    store::remember_user(app.store(), found.user);
    const auto is_same = [&](const FoundMember& known) { return known.user.id == found.user.id; };
    if (std::ranges::none_of(search.members, is_same)) search.members.push_back(std::move(found));
  }
  search.total = taken<uint64_t>(answer["total_result_count"]);
  search.exhausted = search.members.size() <= before || (search.total && search.members.size() >= *search.total);
  search.loading = search.local_fallback = false;
}

bool member_matches_query(const std::string& query, const FoundMember& entry) {
  return to_string(entry.user.id) == query || text::lower(entry.user.username).contains(query) ||
         text::lower(display_name(entry.user)).contains(query) || text::lower(entry.nick).contains(query);
}

void fall_back_to_known(const store::Store& store, MemberSearch& search) {
  const std::string query = text::lower(search.sent_query);
  search.members.clear();
  if (const auto* known = store::members_of(store, search.guild_id))
    for (const auto& [id, member] : *known)
      if (const User* user = store::user(store, id))
        search.members.push_back({.user = *user, .nick = member.nick, .roles = member.roles});
  std::erase_if(search.members, [&](const FoundMember& entry) { return !member_matches_query(query, entry); });
  std::ranges::sort(search.members, std::greater(), [](const FoundMember& entry) { return entry.user.id; });
  search.total = search.members.size();
  search.page = 0;
  search.local_fallback = true;
}

// True once the moment has come; until then a frame is asked for it.
bool is_due(Context& ctx, std::optional<double> moment) {
  if (moment && *moment > ctx.input().time) ctx.request_redraw_after(*moment - ctx.input().time);
  return moment && *moment <= ctx.input().time;
}

}

size_t MemberSearch::page_count() const {
  const size_t rows = exhausted ? members.size() : std::max<size_t>(total.value_or(0), members.size());
  return std::max<size_t>((rows + page_size - 1) / page_size, 1);
}

void start_member_search(App& app, Snowflake guild) {
  auto& search = app.state<MemberSearch>();
  search = {.guild_id = guild, .request_seq = search.request_seq};
  send_member_search(app, false);
}

void send_member_search(App& app, bool more) {
  auto& search = app.state<MemberSearch>();
  if (!more) {
    search.sent_query = text::trim(search.query);
    search.edited_at.reset();
    search.error.clear();
  }
  search.retry_at.reset();
  search.loading = true;
  routes::MemberSearch asked{.text = search.sent_query, .sort = search.sort, .limit = AT_ONCE};
  const bool appends = more && search.sort <= routes::MemberSearch::OLDEST_FIRST && !search.members.empty();
  if (appends)
    asked.last_shown = {search.members.back().user.id, search.members.back().joined_ms.value_or(0)};
  else if (more)
    asked.limit = std::min(uint32_t(search.members.size()) + AT_ONCE, AT_MOST);
  app::request(
      app, routes::search_members(search.guild_id, asked),
      [more, appends, number = ++search.request_seq](App& app, const ApiResult<json::Value>& answer, AsOf as_of) {
        auto& search = app.state<MemberSearch>();
        if (search.request_seq != number) return;
        if (answer) {
          take_answer(app, search, *answer, as_of, more, appends);
        } else {
          if (!more) fall_back_to_known(app.store(), search);
          search.error = answer.error().text;
          search.loading = false;
          search.exhausted = true;
        }
        search.page = std::min(search.page, search.page_count() - 1);
      });
}

void follow_member_search(App& app) {
  constexpr double TYPING_PAUSE = 0.35;
  auto& search = app.state<MemberSearch>();
  if (search.edited_at && is_due(app.ctx(), *search.edited_at + TYPING_PAUSE)) {
    search.edited_at.reset();
    if (text::trim(search.query) != search.sent_query) return send_member_search(app, false);
  }
  if (is_due(app.ctx(), search.retry_at)) return send_member_search(app, false);
  if (!search.loading && !search.exhausted && search.members.size() < (search.page + 1) * search.page_size)
    send_member_search(app, true);
}

}
