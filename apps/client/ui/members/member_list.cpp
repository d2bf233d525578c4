#include "ui/members/member_list.h"

#include <string>

#include <fmt/format.h>

#include "app/account/own_status.h"
#include "app/navigation.h"
#include "app/people/member_list_subscription.h"
#include "app/people/profiles.h"
#include "app/settings/plugin_effects.h"
#include "app/settings/plugins.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/names.h"
#include "store/users.h"
#include "style/colour_math.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "toolkit/rows.h"
#include "ui/members/member_row.h"
#include "ui/moderation/member_menu.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/member_counts.h"

namespace ui::members {
namespace {

struct List {
  App& app;
  Snowflake guild;
  const store::MemberList& members;
  Rows& rows;
  std::optional<Snowflake> owner;
  float row = row_height(38);
  app::DeviceIcons devices = app::device_icons(app, "list");
  bool offline = false;  // what follows the heading of that name
};

std::string group_name(const List& list, const std::string& id) {
  if (id == "online") return std::string(i18n::translate("Members Online"));
  if (id == "offline") return std::string(i18n::translate("Members Offline"));
  const auto role = id_from(id);
  const std::string_view name = role ? store::role_name(list.app.store(), list.guild, *role) : "";
  return std::string(name.empty() ? id : name);
}

void draw(List& list, Ui& ui, const std::monostate&) {
  ui.allocate({ui.available_width(), list.row});
}

void draw(List& list, Ui& ui, const store::MemberGroup& group) {
  list.offline = group.id == "offline";
  const auto known = list.members.groups.find(group.id);
  const uint32_t count = known == list.members.groups.end() ? group.count : known->second;
  if (count) draw_group_label(ui, fmt::format("{} — {}", group_name(list, group.id), count));
}

std::string_view status_of(const store::UserPresence& presence) {
  const ClientStatus& clients = presence.client_status;
  const bool on_phone_only =
      presence.status == "online" && clients.mobile == "online" && clients.desktop.empty() && clients.web.empty();
  return on_phone_only ? "mobile" : std::string_view(presence.status);
}

void draw(List& list, Ui& ui, const store::ListedMember& member) {
  // Rows that are far from view only take their room.
  if (list.rows.leaves_out(member_row_id(member.user.id),
                           Rect::from_size(ui.cursor(), {ui.available_width(), list.row})))
    return draw(list, ui, std::monostate{});

  const User& known = store::as_known(list.app.store(), member.user);
  const store::Member* here = store::member(list.app.store(), list.guild, member.user.id);
  const std::string_view nick = here ? here->nick : member.nick;
  std::optional<User> styled;  // their name has a style of its own in this server
  if (here && here->display_name_styles) styled.emplace(known).display_name_styles = here->display_name_styles;
  const User& user = styled ? *styled : known;
  const Role* role = store::coloured_role(list.app.store(), list.guild, member.roles);
  const Person person{.user = user,
                      .name = nick.empty() ? display_name(user) : nick,
                      .colour =
                          name_colour(user, role ? std::optional(colour_math::from_rgb(role->color)) : std::nullopt),
                      .status = store::is_me(list.app.store(), user.id) ? app::shown_status(list.app, user.id)
                                                                        : status_of(member.presence),
                      .activity = activity_summary(member.presence.activities),
                      .faded = list.offline,
                      .crown = list.owner == user.id ? "Server Owner" : nullptr,
                      .boosts_since = member.premium_since,
                      .devices = list.devices == app::DeviceIcons::None ? nullptr : &member.presence.client_status,
                      .colours_devices = list.devices == app::DeviceIcons::Coloured};
  const Response row = draw_member_row(ui, list.row, person);
  row.describe(WidgetNode::Button, person.name, format::status_label(person.status));
  if (row.hovered()) app::prefetch_profile(list.app, user.id, list.guild);
  if (row.hand().clicked()) {
    constexpr float POPOUT = 352;
    list.app.later([user, guild = list.guild, at = row.rect.min - Vec2{POPOUT, 0}](App& app) {
      profile::toggle_user_popout(app, user, guild, at);
    });
  }
  if (row.secondary_clicked())
    list.app.later([user, guild = list.guild, at = row.pointer_pos().value_or(row.rect.center())](App& app) {
      moderation::member_menu::open(app, {guild, user}, at);
    });
}

void draw_count_header(List& list, Ui& ui) {
  const auto* settings = app::plugin_settings(list.app, app::plugins::MEMBER_COUNT);
  if (!settings || !settings->is_on("memberList")) return;
  store::MemberCounts counts{list.members.member_count, list.members.online_count};
  if (counts.members == 0) counts.members = store::member_counts(list.app.store(), list.guild).members;
  ui.space(10);
  ui.indent(16, [&](Ui& ui) { draw_member_counts(ui, counts, palette::current().text_muted); });
}

size_t length_of(const store::MemberList& members) {
  size_t length = 0;
  for (const auto& [id, count] : members.groups) length += count;
  return length;
}

// The service sends the list in parts of 100; the next one is requested when its place comes into view.
void ask_for_more(List& list, Ui& ui) {
  constexpr size_t WINDOW = 100;
  const size_t count = list.members.items.size();
  if (count == 0 || count >= list.members.member_count || !ui.clip_rect().contains(ui.cursor())) return;
  const auto channel = app::place(list.app).channel;
  app::widen_member_list(list.app, *channel, uint32_t(count / WINDOW) + 1);
}

}

void draw_member_list(App& app, Ui& ui) {
  paint_panel(ui);
  const Landmark landmark(ui, i18n::translate("Members"));
  const auto channel = app::place(app).channel;
  const auto id = channel ? store::member_list_id(app.store(), *channel) : std::nullopt;
  if (!id) return;
  const store::MemberList* members = store::member_list(app.store(), *channel);
  if (!members) {  // no scroll area yet, as that would forget its position
    app::await_member_list(app, *channel);
    ui.space(30);
    ui.centered_column([](Ui& ui) { ui.spinner(); });
    return;
  }
  const ScrollArea area{.id = Id::of("members", *channel), .shrink_y = false};
  area.show(ui, [&](Ui& ui) {
    ui.spacing().y = 0;
    Rows rows(
        ui, {.id = Id::of("members_of", *channel), .name = i18n::translate("Members"), .length = length_of(*members)});
    List list{app, id->first, *members, rows, store::owner_crown_user(app.store(), id->first)};
    draw_count_header(list, ui);
    for (const store::MemberListItem& item : members->items)
      std::visit([&](const auto& what) { draw(list, ui, what); }, item);
    ask_for_more(list, ui);
    ui.space(36);
  });
}

}
