/*
 * Works out which members the page lists and asks for the batches it lacks. follow_member_search
 * sends a typed query after a pause, loads the first batch to learn the total, and then fills the
 * open page from whichever end of the list is nearer, where the order allows it. When there is an
 * error and nobody was loaded, it lists matching members from the store instead. All steps share
 * one MemberSearch in the app's state, whose error and loading flag are worked out anew on each
 * call.
 */
#include "ui/guild_pages/members_state.h"

#include <algorithm>
#include <functional>
#include <unordered_set>

#include "app/pages.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "discord/routes/members.h"
#include "store/members.h"
#include "store/users.h"

namespace ui::guild_pages {
namespace {

constexpr uint32_t NEWEST_FIRST = routes::MemberSearch::NEWEST_FIRST, OLDEST_FIRST = routes::MemberSearch::OLDEST_FIRST;

// True once the moment has come; until then, a frame is requested for it.
bool is_due(Context& ctx, std::optional<double> moment) {
  if (moment && *moment > ctx.input().time) ctx.request_redraw_after(*moment - ctx.input().time);
  return moment && *moment <= ctx.input().time;
}

void wait_for_index(Context& ctx, MemberSearch& search, const app::Loaded<FoundMembers>& answer) {
  search.loading = true;
  // The deadline is fixed when the answer is first seen. Setting it again in later frames would
  // keep pushing it away.
  if (!search.retry_at) search.retry_at = ctx.input().time + *answer->retry_after;
  if (!is_due(ctx, search.retry_at)) return;
  search.retry_at.reset();
  *answer.again = true;
}

using Members = std::vector<const FoundMember*>;

// The first or last `count` members, or as many of them as are loaded. Each request waits for the one before it.
Members load_members(App& app, MemberSearch& search, bool from_end, size_t count) {
  constexpr uint32_t AT_ONCE = 250, AT_MOST = 1000;
  // Subtracting from the sum swaps the two orders. This works for those two only, and show_page
  // asks from the end for no others.
  const uint32_t sort = from_end ? NEWEST_FIRST + OLDEST_FIRST - search.sort : search.sort;
  routes::MemberSearch asked{.text = search.sent_query, .sort = sort, .limit = AT_ONCE};
  Members members;
  std::unordered_set<Snowflake> known;
  while (members.size() < count) {
    const auto answer =
        load_found_members(app, search.guild_id, asked, std::hash<std::string>()(app.store()->gateway_session_id));
    if (answer.error) search.error = answer.error->text;
    search.loading |= !answer && !answer.error;
    if (answer && answer->retry_after) wait_for_index(app.ctx(), search, answer);
    if (!answer || answer->retry_after) break;
    search.retry_at.reset();
    if (members.empty()) search.total = answer->total;
    const size_t before = members.size();
    for (const FoundMember& member : answer->members)
      if (known.insert(member.user.id).second) members.push_back(&member);
    // A batch with nobody new ends the loop, which would otherwise go on asking when fewer than
    // `count` members can be had.
    if (members.size() == before) break;
    // The first two orders continue after the last member shown. The others ask for the list from
    // the top with a higher limit, such as 250, 500, 750 and 1000, and `known` drops the repeated
    // members.
    if (sort <= OLDEST_FIRST)
      asked.last_shown = {members.back()->user.id, members.back()->joined_ms.value_or(0)};
    else
      asked.limit = std::min(uint32_t(members.size()) + AT_ONCE, AT_MOST);
  }
  return members;
}

bool member_matches_query(const text::SearchText& query, const FoundMember& entry) {
  return to_string(entry.user.id) == query.letters() || query.is_in(entry.user.username) ||
         query.is_in(display_name(entry.user)) || query.is_in(entry.nick);
}

std::vector<FoundMember> members_known_here(const store::Store& store, const MemberSearch& search) {
  const text::SearchText query(search.sent_query);
  std::vector<FoundMember> members;
  if (const auto* known = store::members_of(store, search.guild_id))
    for (const auto& [id, member] : *known)
      if (const User* user = store::user(store, id))
        members.push_back({.user = *user, .nick = member.nick, .roles = member.roles});
  std::erase_if(members, [&](const FoundMember& entry) { return !member_matches_query(query, entry); });
  std::ranges::sort(members, std::greater(), [](const FoundMember& entry) { return entry.user.id; });
  return members;
}

void show_page(App& app, MemberSearch& search) {
  // page_count is at least 1, so the subtraction can't wrap around.
  search.page = std::min(search.page, search.page_count() - 1);
  const size_t total = *search.total, first = search.page * search.page_size,
               end = std::min(first + search.page_size, total);
  if (search.local_fallback) {
    const auto begin = search.known_here.begin();
    return search.rows.assign(begin + ptrdiff_t(first), begin + ptrdiff_t(end));
  }
  // The pager can lead straight to the last pages: they are loaded from the end.
  const bool from_end = search.sort <= OLDEST_FIRST && total - first < first;
  // With 802 members, page 66 starts at row 792, so only 10 are loaded from the end. Row 792 is
  // then at place 802 - 1 - 792 = 9, and row 801 at place 0.
  const Members members = load_members(app, search, from_end, from_end ? total - first : end);
  if (search.loading) return;
  search.rows.clear();
  for (size_t row = first; row < end; ++row)
    if (const size_t place = from_end ? total - 1 - row : row; place < members.size())
      search.rows.push_back(*members[place]);
  // In some orders, the service lists only the first thousand.
  if (!search.rows.empty() || members.empty() || !search.error.empty()) return;
  // With 1000 loaded and 12 to a page, this goes to page 83, the last that has rows.
  search.page = (members.size() - 1) / search.page_size;
  app.ctx().request_redraw();
}

}

size_t MemberSearch::page_count() const {
  // Rounds up: 25 members at 12 to a page give (25 + 11) / 12 = 3. An unknown or zero total still
  // makes one page.
  return std::max<size_t>((total.value_or(0) + page_size - 1) / page_size, 1);
}

void start_member_search(App& app, Snowflake guild) {
  app.state<MemberSearch>() = {.guild_id = guild};
  send_member_search(app);
}

void send_member_search(App& app) {
  auto& search = app.state<MemberSearch>();
  search.sent_query = text::trim(search.query);
  search.edited_at.reset();
  search.page = 0;
  app::reload(app, routes::search_members(search.guild_id, {}));
}

void follow_member_search(App& app) {
  constexpr double TYPING_PAUSE = 0.35;
  auto& search = app.state<MemberSearch>();
  if (search.edited_at && is_due(app.ctx(), *search.edited_at + TYPING_PAUSE)) {
    search.edited_at.reset();
    if (text::trim(search.query) != search.sent_query) send_member_search(app);
  }
  search.error.clear();
  search.loading = false;
  // One member is enough to tell whether the search was answered. The call also sets the total,
  // which show_page reads without checking.
  const bool has_none = load_members(app, search, false, 1).empty() && !search.error.empty();
  // Gathered once on entering the fallback, then kept while it lasts.
  if (has_none && !search.local_fallback) search.known_here = members_known_here(app.store(), search);
  search.local_fallback = has_none;
  // show_page cuts its range of rows by the total, so it has to match the list it cuts from.
  if (has_none) search.total = search.known_here.size();
  if (!search.loading) show_page(app, search);
}

}
