#include <map>

#include "app/pages.h"
#include "base/text/characters.h"
#include "discord/routes/members.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_settings/members/member_table.h"
#include "ui/server_settings/members/prune_dialog.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/text_fields.h"

namespace ui::server_settings {
namespace {

using guild_pages::FoundMembers, settings_frame::state, settings_frame::target;

constexpr uint32_t AT_ONCE = 250, AT_MOST = 1000;
constexpr double TYPING_PAUSE = 0.35;
constexpr LoadLook LOOK{.failure = "Couldn't load the members: {e}"};

// The search and the number of loaded members, kept for when the window opens again.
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
  std::string name;  // the search, once typing has paused
};

routes::MemberSearch search_of(App& app, uint32_t limit) {
  return {.text = state<Search>(app).name, .limit = limit};
}

routes::Route<json::Value> members(App& app, uint32_t limit) {
  return routes::search_members(target(app), search_of(app, limit));
}

void search_when_typing_pauses(App& app, std::string_view typed) {
  auto& search = state<Search>(app);
  const double pause_left = search.edited_at + TYPING_PAUSE - app.ctx().input().time;
  if (pause_left > 0)
    app.ctx().request_redraw_after(pause_left);
  else
    search.name = text::trim(typed);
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

void draw_footer(Ui& ui, uint32_t& limit, const FoundMembers& found, const app::Loaded<FoundMembers>& last) {
  const size_t count = found.members.size();
  ui.space(16);
  description(ui, i18n::translate_format(count == 1 ? "Showing 1 member" : "Showing {n} members", {{"n", count}}));
  ui.space(4);
  if (not_loaded(ui, last, LOOK)) return;
  if (found.total > count && limit < AT_MOST && text_link(ui, "Load more").clicked()) limit += AT_ONCE;
}

// While more members are loaded, the rows and the scroll position stay.
void draw_members(App& app, Ui& ui, uint32_t& limit) {
  const auto last = guild_pages::load_found_members(app, target(app), search_of(app, limit),
                                                    settings_frame::note_load(app, members(app, limit)));
  const FoundMembers* found = last ? &*last : app::find_kept<FoundMembers>(app, members(app, limit - AT_ONCE));
  if (!found) return void(not_loaded(ui, last, LOOK));
  if (found->retry_after) {
    description(ui, "Discord is still getting this server's member list ready. Try again in a moment.");
    ui.space(8);
    if (button(ui, "Try Again", {.kind = ButtonKind::Neutral}).clicked()) app::forget(app, members(app, limit));
    return;
  }
  if (const Guild* guild = store::guild(app.store(), target(app))) draw_member_table(app, ui, *guild, found->members);
  draw_footer(ui, limit, *found, last);
}

void search_anew(App& app) {
  app::forget(app, members(app, AT_ONCE));
}

void draw_members_tab(App& app, Ui& ui) {
  auto& [typed, limit] = wanted_members(app);
  page_title(ui, "Server Members");
  draw_heading(app, ui);
  ui.space(12);
  const TextField field{
      .text = typed, .id = Id::of("member_search"), .label = in_field("Search by username"), .limit = 100};
  if (search_field(ui, field).changed) {
    state<Search>(app).edited_at = ui.input().time;
    limit = AT_ONCE;
  }
  ui.space(16);
  search_when_typing_pauses(app, typed);
  draw_members(app, ui, limit);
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
