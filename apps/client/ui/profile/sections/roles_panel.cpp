#include "ui/profile/sections/roles_panel.h"

#include <algorithm>

#include <fmt/format.h>

#include "app/people/member_roles.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "ui/profile/profile_body.h"
#include "ui/server/rights_guard.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"

namespace ui::profile {
namespace {

constexpr float ROW = 24;
constexpr size_t FIRST = 3;  // shown until the user wants to see all

Id flag(const char* name, const ShownPerson& shown) {
  return Id::of(name, shown.id(), shown.guild);
}

bool is_set(Ui& ui, Id id) {
  return ui.data().get_or(id, false);
}

Colour role_colour(const ShownPerson& shown, const Role& role) {
  return role.color ? colour_math::from_rgb(role.color) : shown.colours.interactive_normal;
}

void set_role(App& app, Snowflake guild, Snowflake user, Snowflake role, bool add) {
  const auto again = [=](App& app) { set_role(app, guild, user, role, add); };
  const auto checked =
      server::check_rights(app, store::change_of_member_role(app.store(), guild, user, role, add), again);
  if (checked) app::set_member_role(app, {guild, user, role, add}, *checked, "Couldn't change the role: {e}");
}

void change_role(App& app, const ShownPerson& shown, Snowflake role, bool add) {
  app.later([=, guild = *shown.guild, user = shown.id()](App& app) { set_role(app, guild, user, role, add); });
}

std::optional<std::string> icon_of(const Role& role) {
  if (!role.icon.empty()) return media::role_icon_url(role.id, role.icon, 40);
  return role.unicode_emoji.empty() ? std::nullopt : emoji_image_url({}, role.unicode_emoji, false);
}

void draw_removal(App& app, Ui& ui, const ShownPerson& shown, const Rect& pill, const Role& role) {
  const Rect place{{pill.max.x - ROW, pill.min.y}, pill.max};
  const IconLook look{.glyph = 8,
                      .tooltip = "Remove role",
                      .fill = NO_FILL,
                      .ink = Shades{quiet_text(shown.colours), shown.colours.header_primary}};
  if (close_button_at(ui, place, Id::of("remove_role", shown.id(), role.id, shown.surface), look).clicked())
    change_role(app, shown, role.id, false);
}

void draw_pill(App& app, Ui& ui, const ShownPerson& shown, const Role& role, bool removable) {
  constexpr float LEFT = 23, ICON = 12;
  const FontSpec font = fonts::plain(12);
  const auto icon = icon_of(role);
  const float beside = LEFT + (icon ? 16 : 0) + (removable ? ROW : 9);
  const float name = std::min(text_width(ui, role.name, font), ui.max_rect().width() - beside);
  const Response pill = ui.allocate({name + beside, ROW});
  const Rect& rect = pill.rect;
  const float middle = rect.center().y;
  ui.painter().rect(rect.grown(-0.5f), CornerRadii::same(8), {}, {1, chip_line(shown)});
  ui.painter().circle({rect.min.x + 13, middle}, 6, role_colour(shown, role));
  paint_line(ui, {rect.min.x + LEFT, middle}, role.name, font, shown.colours.text_normal, name);
  if (icon) Image{.uri = *icon}.paint(ui, Rect::around({rect.min.x + LEFT + name + 10, middle}, {ICON, ICON}));
  if (removable) draw_removal(app, ui, shown, rect, role);
}

void draw_more(Ui& ui, const ShownPerson& shown, size_t hidden) {
  const std::string count = fmt::format("+{}", hidden);
  const FontSpec font = fonts::plain(12);
  const Response more = ui.allocate({caption_size(ui.painter(), count, font).x + 16, ROW}, Sense::clicks());
  const bool lit = is_lit(more);
  ui.painter().rect(more.rect.grown(-0.5f), CornerRadii::same(8), lit ? palette::faint(31) : Colour{},
                    {1, chip_line(shown)});
  ui.painter().text(more.rect.center(), CENTER, count, font, quiet_text(shown.colours));
  tooltip(more.hand().describe(WidgetNode::Button, i18n::translate("Show all roles")), "Show all roles");
  if (more.clicked()) ui.data().set(flag("roles_open", shown), true);
}

void draw_add_button(Ui& ui, const ShownPerson& shown) {
  const IconLook look{.glyph = 11,
                      .tooltip = "Add Role",
                      .fill = Shades{.lit = palette::faint(31)},
                      .ink = Shades{shown.colours.header_secondary, shown.colours.header_primary},
                      .radius = 8,
                      .line = {1, chip_line(shown)}};
  const Rect box = ui.allocate({ROW, ROW}).rect.grown(-0.5f);
  const Id id = flag("roles_adding", shown);
  if (icon_button_at(ui, box, id.with("button"), icons::ADD, look).clicked()) ui.data().set(id, !is_set(ui, id));
}

void draw_addable(App& app, Ui& ui, const ShownPerson& shown, const std::vector<const Role*>& roles) {
  const auto& colours = palette::current();
  if (roles.empty())
    ui.label(Text(i18n::translate("No roles you can add.")).font(fonts::plain(13)).colour(colours.text_muted));
  for (const Role* role : roles) {
    const Response row = list_row(ui, {.name = role->name, .height = 28, .fill = Shades{.lit = palette::faint(41)}});
    const Vec2 left{row.rect.min.x, row.rect.center().y};
    ui.painter().circle(left + Vec2{12, 0}, 5, role_colour(shown, *role));
    paint_line(ui, left + Vec2{24, 0}, role->name, fonts::plain(13), colours.text_normal, row.rect.width() - 32);
    if (!row.clicked()) continue;
    change_role(app, shown, role->id, true);
    ui.data().set(flag("roles_adding", shown), false);
  }
}

void draw_add_list(App& app, Ui& ui, const ShownPerson& shown, const std::vector<const Role*>& roles) {
  constexpr float MOST_HEIGHT = 160;
  const auto& colours = palette::current();
  const Frame frame{.inner = Margin::same(4),
                    .corners = CornerRadii::same(8),
                    .fill = colours.bg_floating,
                    .line = {1, colours.border}};
  ui.space(4);
  frame.show(ui, [&](Ui& ui) {
    ui.set_min_width(ui.available_width());
    const ScrollArea area{.id = flag("addable_roles", shown), .max_size = {1e9f, MOST_HEIGHT}};
    area.show(ui, [&](Ui& ui) {
      ui.spacing().y = 0;
      draw_addable(app, ui, shown, roles);
    });
  });
}

}

ServerRoles roles_of(App& app, const ShownPerson& shown) {
  ServerRoles roles;
  const Guild* guild = store::guild(app.store(), *shown.guild);
  if (!guild) return roles;
  roles.may_manage = store::guild_permissions(app.store(), guild->id).has(MANAGE_ROLES);
  for (const Role& role : guild->roles) {
    if (std::ranges::count(shown.member->roles, role.id) > 0)
      roles.held.push_back(&role);
    else if (roles.may_manage && role.id != guild->id && !role.managed &&
             store::outranks_role(app.store(), guild->id, role))
      roles.addable.push_back(&role);
  }
  std::ranges::stable_sort(roles.held, std::greater(), &Role::position);
  std::ranges::stable_sort(roles.addable, std::greater(), &Role::position);
  return roles;
}

void draw_roles_panel(App& app, Ui& ui, const ShownPerson& shown, const ServerRoles& roles) {
  const bool shows_all = shown.surface == Surface::Full || is_set(ui, flag("roles_open", shown));
  const size_t count = shows_all ? roles.held.size() : std::min(roles.held.size(), FIRST);
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {4, 4};
    for (const Role* role : std::span(roles.held).first(count))
      draw_pill(app, ui, shown, *role,
                roles.may_manage && !role->managed && store::outranks_role(app.store(), *shown.guild, *role));
    if (count < roles.held.size()) draw_more(ui, shown, roles.held.size() - count);
    if (roles.may_manage) draw_add_button(ui, shown);
  });
  if (roles.may_manage && is_set(ui, flag("roles_adding", shown))) draw_add_list(app, ui, shown, roles.addable);
}

}
