#include "ui/guild_pages/members_page.h"

#include <algorithm>
#include <span>

#include <fmt/format.h>

#include "app/messages/mention_names.h"
#include "store/guilds.h"
#include "store/names.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "text/format/service_labels.h"
#include "text/format/time_texts.h"
#include "ui/moderation/member_menu.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/shades.h"

namespace ui::guild_pages {
namespace {

enum Column : uint8_t { Name, MemberSince, JoinedDiscord, JoinMethod, Roles };
constexpr const char* TITLES[] = {"Name", "Member Since", "Joined Discord", "Join Method", "Roles"};
constexpr float COLUMN_STARTS[] = {0, 0.30f, 0.44f, 0.58f, 0.74f, 1};
constexpr float SMALLER_STARTS[] = {0, 0.34f, 0.55f, 0.76f, 0.76f, 1};  // without the join method
constexpr float NARROW_STARTS[] = {0, 0.55f, 0.55f, 0.55f, 0.55f, 1};   // names and roles alone
constexpr float SIDE = 32;

Rect next_strip(Ui& ui, float height) {
  return ui.allocate({ui.available_width(), height}).rect.grown(-SIDE, 0);
}

bool is_narrow(const Rect& row) {
  return row.width() < 480;
}

Rect cell(const Rect& row, size_t column) {
  constexpr float SMALLER = 640;
  const auto& starts = is_narrow(row) ? NARROW_STARTS : row.width() < SMALLER ? SMALLER_STARTS : COLUMN_STARTS;
  return {{row.min.x + starts[column] * row.width(), row.min.y},
          {row.min.x + starts[column + 1] * row.width() - 8, row.max.y}};
}

void write(Ui& ui, const Rect& cell, std::string_view text, const FontSpec& font, Colour colour, float indent = 0) {
  paint_line(ui, {cell.min.x + indent, cell.center().y}, text, font, colour, cell.width() - indent);
}

void write_dash(Ui& ui, const Rect& cell) {
  write(ui, cell, "—", fonts::plain(13.5f), palette::current().text_muted);
}

void paint_underline(Ui& ui, const Rect& row) {
  ui.painter().segment({row.min.x, row.max.y - 0.5f}, {row.max.x, row.max.y - 0.5f}, {1, palette::faint(31)});
}

Rect pill_at(float left, const Rect& cell, float width) {
  return Rect::anchored({left, cell.center().y}, {std::min(width, cell.max.x - left), 24}, LEFT_CENTER);
}

void draw_time(Ui& ui, const Rect& cell, Id id, std::optional<int64_t> unix_ms) {
  if (!unix_ms) return write_dash(ui, cell);
  write(ui, cell, format::age(uint64_t(std::max<int64_t>(format::now_ms() - *unix_ms, 0) / 1000)), fonts::plain(13.5f),
        palette::current().text_normal);
  if (const Response area = ui.interact(cell, id, Sense::hover()); area.hovered())
    area.tooltip(fmt::format("{}, {}", format::date(*unix_ms, format::DateLength::Long),
                             format::time_of_day(format::timestamp_of(*unix_ms))));
}

void draw_join_method(Ui& ui, const Rect& cell, const FoundMember& member) {
  const auto& colours = palette::current();
  const format::JoinMethod method = format::join_method(app::shown_invite_code(member.invite_code), member.join_source);
  const float indent = method.by_link ? 26 : 10;
  const Rect pill = pill_at(cell.min.x, cell, indent + text_width(ui, method.text, fonts::plain(13)) + 10);
  ui.painter().rect(pill, CornerRadii::same(6), palette::faint(20), {1, palette::faint(31)});
  if (method.by_link)
    paint_icon(ui.painter(), {pill.min.x + 14, pill.center().y}, icons::LINK, 12, colours.interactive_normal);
  write(ui, pill, method.text, fonts::plain(13), colours.text_normal, indent);
}

// The member's roles, the highest first.
std::vector<const Role*> roles_of(const Guild& guild, const FoundMember& member) {
  std::vector<const Role*> held;
  for (const Role& role : guild.roles)
    if (role.id != guild.id && std::ranges::find(member.roles, role.id) != member.roles.end()) held.push_back(&role);
  std::ranges::stable_sort(held, std::greater(), &Role::position);
  return held;
}

void draw_roles(Ui& ui, const Rect& cell, Id id, std::span<const Role* const> roles) {
  const auto& colours = palette::current();
  if (roles.empty()) return write(ui, cell, i18n::translate("No roles"), fonts::plain(13), colours.text_muted);
  const Role& top = *roles.front();
  const Rect pill =
      pill_at(cell.min.x, cell, std::min(text_width(ui, top.name, fonts::plain(12)) + 30, cell.width() - 32));
  ui.painter().rect(pill, CornerRadii::same(6), palette::faint(31));
  ui.painter().rect(Rect::around({pill.min.x + 12, pill.center().y}, {10, 10}), CornerRadii::same(5),
                    top.color ? colour_math::from_rgb(top.color) : colours.interactive_muted);
  write(ui, pill, top.name, fonts::plain(12), colours.header_primary, 22);
  if (roles.size() == 1) return;

  const std::string count = fmt::format("+{}", roles.size() - 1);
  const Rect others = pill_at(pill.max.x + 6, cell.grown(8, 0), text_width(ui, count, fonts::plain(12)) + 14);
  ui.painter().rect(others, CornerRadii::same(6), palette::faint(20));
  write(ui, others, count, fonts::plain(12), colours.interactive_normal, 7);
  std::string names;
  for (const Role* role : roles.subspan(1)) names += (names.empty() ? "" : "\n") + role->name;
  ui.interact(others, id, Sense::hover()).tooltip(names);
}

Colour name_ink(const store::Store& store, const Guild& guild, const FoundMember& member) {
  const auto rgb = store::member_color(store, guild.id, member.roles);
  if (!rgb) return palette::current().header_primary;
  return palette::legible(colour_math::from_rgb(*rgb));
}

void draw_member(App& app, Ui& ui, const Guild& guild, const FoundMember& member, bool is_local) {
  const auto& colours = palette::current();
  const Rect rect = next_strip(ui, 56);
  if (!ui.clip_rect().grown(56).contains(rect.center())) return;
  const User& user = member.user;
  const Id id = Id::of("gp_member", user.id);
  const std::string_view name = member.nick.empty() ? display_name(user) : member.nick;
  const Response row = ui.interact(rect, id, Sense::clicks());
  row.hand().describe(WidgetNode::Button, name);
  if (is_lit(row) || ui.pointer_over(rect))
    ui.painter().rect(rect.grown(0, -2), CornerRadii::same(6), colours.bg_hover);
  paint_underline(ui, rect);

  const Vec2 left{rect.min.x, rect.center().y};
  const float room = cell(rect, Name).width() - 50;
  paint_avatar(ui, Rect::around(left + Vec2{24, 0}, {32, 32}), user);
  const Rect named = paint_line(ui, left + Vec2{50, -8}, name, fonts::bold(14), name_ink(app.store(), guild, member),
                                room - bot_tag_width(ui.painter(), user));
  paint_bot_tag(ui, {named.max.x + 4, left.y - 8}, user);
  paint_line(ui, left + Vec2{50, 10}, user.username, fonts::plain(12), colours.text_muted, room);
  if (!is_narrow(rect)) {
    draw_time(ui, cell(rect, MemberSince), id.with("since"), member.joined_ms);
    draw_time(ui, cell(rect, JoinedDiscord), id.with("joined"), created_ms(user.id));
    if (const Rect method = cell(rect, JoinMethod); method.width() > 0)
      is_local ? write_dash(ui, method) : draw_join_method(ui, method, member);
  }
  draw_roles(ui, cell(rect, Roles), id.with("roles"), roles_of(guild, member));
  if (row.clicked()) profile::toggle_user_popout(app, user, guild.id, cell(rect, MemberSince).min);
  if (row.secondary_clicked())
    app.later([user, guild = guild.id, at = row.pointer_pos().value_or(rect.center())](App& app) {
      moderation::member_menu::open(app, {guild, user}, at);
    });
}

void draw_error(Ui& ui, const MemberSearch& search) {
  const Rect banner = next_strip(ui, 26);
  ui.painter().rect(banner, CornerRadii::same(6), palette::current().danger.scaled(0.12f));
  const char* text =
      search.local_fallback
          ? "Discord's member search didn't answer ({e}). Showing the members TalVerno has seen here instead."
          : "Couldn't load more members: {e}";
  write(ui, banner, i18n::translate_format(text, {{"e", search.error}}), fonts::plain(12.5f),
        palette::current().text_normal, 10);
  ui.space(10);
}

void draw_empty(Ui& ui, const MemberSearch& search) {
  const auto& colours = palette::current();
  const Vec2 middle = next_strip(ui, 120).center();
  const auto say = [&](float down, const char* text, const FontSpec& font, Colour colour) {
    ui.painter().text(middle + Vec2{0, down}, CENTER, i18n::translate(text), font, colour);
  };
  if (search.loading)
    return say(0, search.retry_at ? "Discord is still indexing this server's members…" : "Loading members…",
               fonts::plain(14), colours.text_muted);
  say(-8, search.sent_query.empty() ? "No members to show." : "No members match that search.", fonts::bold(15),
      colours.header_primary);
  say(14, "Search by username, display name or user ID.", fonts::plain(13), colours.text_muted);
}

}

void draw_members_page(App& app, Ui& ui, MemberSearch& search) {
  const Guild* guild = store::guild(app.store(), search.guild_id);
  if (!guild) return;
  ui.space(16);
  const float strip_height = members_strip_height(ui.available_width() - 2 * SIDE);
  const size_t card = ui.painter().reserve();
  const Rect header = next_strip(ui, strip_height);
  if (draw_members_header(ui, header, search)) send_member_search(app);
  if (!search.error.empty()) draw_error(ui, search);

  const Rect titles = next_strip(ui, 36);
  for (size_t column = 0; column < std::size(TITLES); ++column) {
    const Rect title = cell(titles, column);
    const float indent = column == Name ? 8 : 0;
    if (title.width() > 0)
      paint_fitted_caption(ui, {title.min.x + indent, title.center().y}, LEFT_CENTER, i18n::translate(TITLES[column]),
                           fonts::bold(12.5f), palette::current().header_secondary, title.width() - indent);
  }
  paint_underline(ui, titles);

  for (const FoundMember& member : search.rows) draw_member(app, ui, *guild, member, search.local_fallback);
  if (search.rows.empty()) draw_empty(ui, search);

  const Rect footer = next_strip(ui, strip_height);
  draw_members_footer(ui, footer, search);
  ui.painter().set(card, {drawcore::shape::RectangleSpec{.rect = Rect{header.min, footer.max}.grown(16, 0),
                                                         .corners = CornerRadii::same(10),
                                                         .fill = palette::current().bg_secondary,
                                                         .line = {1, palette::faint(31)}}});
  ui.space(40);
}

}
