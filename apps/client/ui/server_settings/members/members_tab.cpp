#include "ui/server_settings/members/members_tab.h"

#include <algorithm>
#include <map>

#include "app/pages.h"
#include "base/text/characters.h"
#include "discord/model/lenient.h"
#include "discord/routes/members.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/moderation/requests.h"
#include "ui/server_settings/members/member_table.h"
#include "ui/server_settings/members/prune_dialog.h"
#include "ui/server_settings/rights.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {
namespace {

using guild_pages::FoundMember, settings_frame::state, settings_frame::target;

constexpr uint32_t AT_ONCE = 250, AT_MOST = 1000;
constexpr double TYPING_PAUSE = 0.35;

struct Question {
  std::string name;
  uint32_t limit = AT_ONCE;
  bool operator==(const Question&) const = default;
};

struct Found {
  std::vector<FoundMember> members;
  uint64_t total = 0;
  bool is_indexed = true;
};

// What the user has typed and loaded more of is there again when the window is.
struct Wanted {
  std::string typed;
  uint32_t limit = AT_ONCE;
};

struct WantedMembers {
  std::map<Snowflake, Wanted> by_guild;
};

Wanted& wanted_members(App& app) {
  return app.state<WantedMembers>().by_guild[target(app)];
}

struct Search {
  double edited_at = -TYPING_PAUSE;
  std::optional<Question> asked;  // none: to be asked anew
  std::optional<ApiResult<Found>> answer;
  uint64_t gateway_returns = 0;  // when it was asked
  Opening opening;
};

Found take_answer(App& app, const json::Value& answer, AsOf as_of) {
  for (const json::Value& each : answer["members"].items())
    moderation::take_found_member(app, target(app), each["member"], as_of);
  return {.members = guild_pages::found_members(answer),
          .total = taken<uint64_t>(answer["total_result_count"]).value_or(0),
          .is_indexed = answer["members"].kind() == json::Kind::List};
}

// The rows stay while more of them are loaded, and so does the place to which the user has scrolled.
void ask(App& app, Search& search, Question question) {
  if (!search.asked || search.asked->name != question.name) search.answer.reset();
  search.asked = question;
  search.gateway_returns = app::gateway_returns(app);
  app.state<moderation::Removed>() = {};
  const auto answered = [](App& app, Search* search, const ApiResult<json::Value>& answer, AsOf as_of) {
    if (search)
      search->answer = answer ? ApiResult<Found>(take_answer(app, *answer, as_of)) : std::unexpected(answer.error());
  };
  app::request(app, routes::search_members(target(app), {.text = question.name, .limit = question.limit}),
               app::for_form(app, settings_frame::form_of_page<Search>, answered));
}

void follow_search(App& app, Search& search) {
  const bool has_failed = search.answer && !*search.answer;
  if (has_failed && search.gateway_returns != app::gateway_returns(app)) search.asked.reset();
  const auto& [typed, limit] = wanted_members(app);
  Question wanted{std::string(text::trim(typed)), limit};
  if (search.opening.is_sending() || search.asked == wanted) return;
  const double pause_left = search.edited_at + TYPING_PAUSE - app.ctx().input().time;
  if (search.asked && pause_left > 0) return app.ctx().request_redraw_after(pause_left);
  ask(app, search, std::move(wanted));
}

// The service's search would still find them for a while.
void drop_removed_members(App& app, Found& found) {
  for (const auto& [guild, user] : std::exchange(app.state<moderation::Removed>().members, {})) {
    const auto is_them = [&](const FoundMember& member) { return guild == target(app) && member.user.id == user; };
    if (std::erase_if(found.members, is_them) > 0 && found.total > 0) --found.total;
  }
}

void draw_heading(App& app, Ui& ui) {
  const Rect row = ui.allocate({ui.available_width(), 36}).rect;
  ui.painter().text({row.min.x, row.center().y}, LEFT_CENTER, i18n::translate("Recent Members"), fonts::bold(16),
                    palette::current().header_primary);
  const Permissions mine = store::guild_permissions(app.store(), target(app));
  if (!mine.has(KICK_MEMBERS) || !mine.has(MANAGE_GUILD)) return;
  ui.child({.rect = row, .layout = Layout::row_from_right()}, [&](Ui& ui) {
    if (button(ui, "Prune", {.kind = ButtonKind::Neutral}).clicked()) ask_to_prune(app);
  });
}

void draw_footer(Ui& ui, const Search& search, uint32_t& limit, const Found& found) {
  const size_t count = found.members.size();
  ui.space(16);
  description(ui, i18n::translate_format(count == 1 ? "Showing 1 member" : "Showing {n} members", {{"n", count}}));
  ui.space(4);
  if (search.opening.is_sending())
    ui.spinner();
  else if (found.total > count && limit < AT_MOST && text_link(ui, "Load more").clicked())
    limit += AT_ONCE;
}

// True: "Try Again" was clicked.
bool draw_answer(App& app, Ui& ui, Search& search) {
  auto found = base::loaded(search.answer);
  bool again = false;
  found.again = &again;
  if (not_loaded(ui, found, {.failure = "Couldn't load the members: {e}"})) return again;
  if (!found->is_indexed) {
    description(ui, "Discord is still getting this server's member list ready. Try again in a moment.");
    ui.space(8);
    return button(ui, "Try Again", {.kind = ButtonKind::Neutral}).clicked();
  }
  drop_removed_members(app, *found);
  if (const Guild* guild = store::guild(app.store(), target(app))) draw_member_table(app, ui, *guild, found->members);
  draw_footer(ui, search, wanted_members(app).limit, *found);
  return false;
}

void search_anew(App& app) {
  auto& search = state<Search>(app);
  search.asked.reset();
  search.answer.reset();
}

void draw_members_tab(App& app, Ui& ui) {
  auto& search = state<Search>(app);
  auto& [typed, limit] = wanted_members(app);
  page_title(ui, "Server Members");
  draw_heading(app, ui);
  ui.space(12);
  const TextField field{.text = typed, .id = Id::of("member_search"), .hint = "Search by username", .limit = 100};
  if (text_field(ui, field).changed) {
    search.edited_at = ui.input().time;
    limit = AT_ONCE;
  }
  ui.space(16);
  if (draw_answer(app, ui, search)) search_anew(app);
  follow_search(app, search);
  draw_prune_dialog(app, ui.ctx(), search_anew);
}

}

constexpr settings_frame::Page MEMBERS_TAB{
    .key = "MEMBERS",
    .title = "Members",
    .is_allowed = has_any<KICK_MEMBERS, BAN_MEMBERS, MANAGE_GUILD, MANAGE_ROLES, MODERATE_MEMBERS>,
    .draw = draw_members_tab,
    .left = search_anew};

}
