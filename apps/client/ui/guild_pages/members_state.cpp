#include "ui/guild_pages/members_state.h"

#include <algorithm>
#include <unordered_set>

#include "app/pages.h"
#include "base/json/reader.h"
#include "base/text/characters.h"
#include "base/text/sought.h"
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

// Again: the first ones, for the page that is open.
enum class Rows : uint8_t { First, Again, Next, FromEnd };

bool begins_anew(Rows rows) {
  return rows == Rows::First || rows == Rows::Again;
}

void append(std::vector<FoundMember>& rows, std::vector<FoundMember> found) {
  std::unordered_set<Snowflake> known;
  for (const FoundMember& row : rows) known.insert(row.user.id);
  for (FoundMember& one : found)
    if (known.insert(one.user.id).second) rows.push_back(std::move(one));
}

void end_search(MemberSearch& search) {
  std::ranges::reverse(search.last);
  append(search.members, std::exchange(search.last, {}));
  search.exhausted = true;
}

void take_answer(App& app, MemberSearch& search, const json::Value& answer, AsOf as_of, Rows rows, bool appends) {
  constexpr uint64_t STILL_INDEXING = 110000;
  if (!answer.has("members") && taken<uint64_t>(answer["code"]) == STILL_INDEXING) {
    search.retry_at = app.ctx().input().time + std::clamp(taken<double>(answer["retry_after"]).value_or(5), 1., 30.);
    return;
  }
  if (begins_anew(rows)) {
    search.members.clear();
    search.last.clear();
    search.error.clear();
    search.exhausted = false;
  }
  if (rows == Rows::First) search.page = 0;
  teach_store(app, search.guild_id, answer, as_of);
  std::vector<FoundMember> found = found_members(answer);
  const size_t removed = drop_removed(app, search.guild_id, found);
  for (const FoundMember& one : found) store::meet_user(app.store(), one.user, as_of);
  auto& known = rows == Rows::FromEnd ? search.last : search.members;
  const size_t before = known.size();
  if (!appends) known.clear();
  append(known, std::move(found));
  search.total = taken<uint64_t>(answer["total_result_count"]);
  if (search.total) *search.total -= std::min<uint64_t>(*search.total, removed);
  const size_t loaded = search.members.size() + search.last.size();
  if (known.size() <= before || (search.total && loaded >= *search.total)) end_search(search);
  search.loading = search.local_fallback = false;
}

bool member_matches_query(const text::Sought& query, const FoundMember& entry) {
  return to_string(entry.user.id) == query.letters() || query.is_in(entry.user.username) ||
         query.is_in(display_name(entry.user)) || query.is_in(entry.nick);
}

void fall_back_to_known(const store::Store& store, MemberSearch& search) {
  const text::Sought query(search.sent_query);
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

void send(App& app, Rows rows) {
  auto& search = app.state<MemberSearch>();
  search.retry_at.reset();
  search.loading = true;
  search.gateway_returns = app::gateway_returns(app);
  constexpr uint32_t NEWEST_FIRST = routes::MemberSearch::NEWEST_FIRST,
                     OLDEST_FIRST = routes::MemberSearch::OLDEST_FIRST;
  routes::MemberSearch asked{.text = search.sent_query, .sort = search.sort, .limit = AT_ONCE};
  if (rows == Rows::FromEnd) asked.sort = search.sort == NEWEST_FIRST ? OLDEST_FIRST : NEWEST_FIRST;
  const auto& known = rows == Rows::FromEnd ? search.last : search.members;
  const bool appends = !begins_anew(rows) && search.sort <= OLDEST_FIRST;
  if (appends && !known.empty())
    asked.last_shown = {known.back().user.id, known.back().joined_ms.value_or(0)};
  else if (rows == Rows::Next)
    asked.limit = std::min(uint32_t(known.size()) + AT_ONCE, AT_MOST);
  app::request(
      app, routes::search_members(search.guild_id, asked),
      [rows, appends, number = ++search.request_seq](App& app, const ApiResult<json::Value>& answer, AsOf as_of) {
        auto& search = app.state<MemberSearch>();
        if (search.request_seq != number) return;
        if (answer) {
          take_answer(app, search, *answer, as_of, rows, appends);
        } else if (rows == Rows::Again) {
          search.loading = false;
        } else {
          if (rows == Rows::First) fall_back_to_known(app.store(), search);
          search.error = answer.error().text;
          search.last.clear();
          search.loading = false;
          search.exhausted = true;
        }
        search.page = std::min(search.page, search.page_count() - 1);
      });
}

// The rows that the open page lacks, from the end that is nearer to them: the pager leads to the last page at once.
std::optional<Rows> wanted_rows(const MemberSearch& search) {
  if (search.loading || search.exhausted) return {};
  size_t row = search.page * search.page_size;
  const size_t end = std::min<size_t>(row + search.page_size, search.total.value_or(SIZE_MAX));
  while (row < end && search.row(row)) ++row;
  if (row >= end) return {};
  const size_t from_start = row - search.members.size();
  const bool can_go_back = search.total && search.sort <= routes::MemberSearch::OLDEST_FIRST;
  return can_go_back && from_start >= AT_ONCE && *search.total - row < from_start ? Rows::FromEnd : Rows::Next;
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

const FoundMember* MemberSearch::row(size_t index) const {
  if (index < members.size()) return &members[index];
  const size_t from_end = total && index < *total ? *total - index : 0;  // 1: the last
  return from_end > 0 && from_end <= last.size() ? &last[from_end - 1] : nullptr;
}

void start_member_search(App& app, Snowflake guild) {
  auto& search = app.state<MemberSearch>();
  search = {.guild_id = guild, .request_seq = search.request_seq};
  send_member_search(app);
}

void send_member_search(App& app) {
  auto& search = app.state<MemberSearch>();
  search.sent_query = text::trim(search.query);
  search.edited_at.reset();
  search.error.clear();
  send(app, Rows::First);
}

void members_changed(App& app, std::optional<Snowflake> guild) {
  constexpr double OFTEN_ENOUGH = 1;  // a raid brings them by the dozen
  auto& search = app.state<MemberSearch>();
  if (search.guild_id != guild.value_or(search.guild_id) || search.refresh_at) return;
  search.refresh_at = app.ctx().input().time + OFTEN_ENOUGH;
  app.ctx().request_redraw();
}

void follow_member_search(App& app) {
  constexpr double TYPING_PAUSE = 0.35;
  auto& search = app.state<MemberSearch>();
  if (search.edited_at && is_due(app.ctx(), *search.edited_at + TYPING_PAUSE)) {
    search.edited_at.reset();
    if (text::trim(search.query) != search.sent_query) return send_member_search(app);
  }
  if (is_due(app.ctx(), search.retry_at)) return send_member_search(app);
  if (!search.loading && is_due(app.ctx(), search.refresh_at)) {
    search.refresh_at.reset();
    return send(app, Rows::Again);
  }
  if (!search.error.empty() && search.gateway_returns != app::gateway_returns(app)) {
    if (search.local_fallback) return send_member_search(app);
    search.error.clear();
    search.exhausted = false;
  }
  if (const auto rows = wanted_rows(search)) send(app, *rows);
}

}
