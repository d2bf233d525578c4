#include "ui/server_settings/members/member_table.h"

#include <algorithm>
#include <ranges>

#include <fmt/format.h>

#include "app/messages/mention_names.h"
#include "store/members.h"
#include "store/names.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "text/format/time_texts.h"
#include "toolkit/groups.h"
#include "ui/moderation/member_menu.h"
#include "ui/server_settings/row_table.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"

namespace ui::server_settings {
namespace {

using guild_pages::FoundMember;

constexpr float ROW = 60, MENU_ROOM = 48;

enum Column : uint8_t { Name, MemberSince, JoinedDiscord, JoinMethod, Roles };
constexpr const char* TITLES[] = {"NAME", "MEMBER SINCE", "JOINED DISCORD", "JOIN METHOD", "ROLES"};
constexpr float COLUMN_STARTS[] = {0, 0.23f, 0.43f, 0.63f, 0.78f};
constexpr float NARROW = 600, NARROW_COLUMN_STARTS[] = {0, 0.36f, 0.66f, 0.66f, 0.66f};  // two are left out

// By the service's "join_source_type".
constexpr uint64_t BY_INVITE = 5;
constexpr std::pair<const char*, const char*> JOIN_METHODS[] = {
    {"Unknown", "Join method not available"},         {"Bot", "Added by an app"},
    {"Integration", "Joined through an integration"}, {"Server Discovery", "Found in Server Discovery"},
    {"Student Hub", "Joined from a Student Hub"},     {"By Invite", "Joined with an invite"},
    {"Vanity URL", "The server's custom invite"},     {"Application", "Approved to join"},
};

struct Columns {
  const float* starts = NARROW_COLUMN_STARTS;
  bool with_times = false;
};

Rect cell(const Columns& columns, const Rect& row, size_t column) {
  const auto start = [&](size_t of) { return row.min.x + columns.starts[of] * row.width(); };
  return {{column == Name ? row.min.x + 8 : start(column), row.min.y},
          {column == Roles ? row.max.x - MENU_ROOM : start(column + 1) - 8, row.max.y}};
}

// If the column is too narrow, the second line is left out and a tooltip shows both.
void draw_two_lines(Ui& ui, const Rect& cell, Id id, std::string_view first, std::string_view second,
                    std::string_view short_second = {}) {
  if (cell.width() <= 0) return;
  const Vec2 left{cell.min.x, cell.center().y};
  const FontSpec large = fonts::plain(14), small = fonts::plain(12);
  const std::string_view below = short_second.empty() ? second : short_second;
  const bool has_second = text_width(ui, below, small) <= cell.width();
  paint_fitted_caption(ui, left - Vec2{0, has_second ? 9.f : 0.f}, LEFT_CENTER, first, large,
                       palette::current().text_normal, cell.width());
  if (has_second) paint_line(ui, left + Vec2{0, 9}, below, small, palette::current().text_muted, cell.width());
  if (std::max(text_width(ui, first, large), text_width(ui, second, small)) <= cell.width()) return;
  if (const Response area = ui.interact(cell, id, Sense::hover()); area.hovered())
    area.tooltip(fmt::format("{}\n{}", first, second));
}

std::string date_and_time(int64_t unix_ms) {
  return fmt::format("{}, {}", format::date(unix_ms), format::time_of_day(format::timestamp_of(unix_ms)));
}

// In languages with long names of months, a narrow column has only room for the dates.
bool has_room_for_times(Ui& ui, float room) {
  constexpr int64_t END_OF_JANUARY = 1'706'655'480'000, MONTH = 30ll * 24 * 60 * 60 * 1000;
  return std::ranges::all_of(std::views::iota(0, 12), [&](int month) {
    return text_width(ui, date_and_time(END_OF_JANUARY + month * MONTH), fonts::plain(12)) <= room;
  });
}

// In some languages, the words are too long for all columns even in a window of usual width.
bool has_room_for_all(Ui& ui, const Rect& row) {
  const auto width = [&](std::string_view words, FontSpec font) {
    font.size = smallest_fitted_size(font.size);
    return text_width(ui, words, font);
  };
  const float moment = width(format::relative_time(-10), fonts::plain(14));
  return row.width() >= NARROW && std::ranges::all_of(std::views::iota(0uz, std::size(TITLES)), [&](size_t column) {
           const bool is_time = column == MemberSince || column == JoinedDiscord;
           const float needed = width(i18n::translate(TITLES[column]), fonts::bold(12));
           return std::max(needed, is_time ? moment : 0) <= cell({COLUMN_STARTS}, row, column).width();
         });
}

void draw_time(Ui& ui, const Rect& cell, Id id, int64_t unix_ms, bool with_time) {
  draw_two_lines(ui, cell, id, format::relative_time((unix_ms - format::now_ms()) / 1000), date_and_time(unix_ms),
                 with_time ? "" : format::date(unix_ms));
}

void draw_join_method(Ui& ui, const Rect& cell, const FoundMember& member) {
  const Id id = Id::of("join_method", member.user.id);
  const uint64_t source = member.join_source.value_or(0);
  if (source == BY_INVITE && !member.invite_code.empty())
    return draw_two_lines(ui, cell, id, app::shown_invite_code(member.invite_code), i18n::translate("By Invite"));
  const auto& [title, text] = JOIN_METHODS[source < std::size(JOIN_METHODS) ? source : 0];
  draw_two_lines(ui, cell, id, i18n::translate(title), i18n::translate(text));
}

void paint_name(Ui& ui, const Rect& cell, const User& user, std::string_view name, bool is_timed_out) {
  const palette::Palette& colours = palette::current();
  const Vec2 left{cell.min.x + 44, cell.center().y};
  const float room = cell.max.x - left.x;
  paint_avatar(ui, Rect::around({cell.min.x + 16, left.y}, {32, 32}), avatar_url(user, 64), name);
  paint_line(ui, left - Vec2{0, 9}, name, fonts::bold(14), colours.header_primary, room);
  const float end = paint_line(ui, left + Vec2{0, 9}, user.username, fonts::plain(12), colours.text_muted, room).max.x;
  if (is_timed_out)
    ui.painter_at(cell).text({end + 6, left.y + 9}, LEFT_CENTER, i18n::translate("Timed out"), fonts::plain(12),
                             palette::legible(colours.danger));
}

void paint_roles(Ui& ui, const Rect& cell, const Guild& guild, std::span<const Snowflake> ids) {
  constexpr float COUNT_ROOM = 30, NARROWEST = 56;
  const palette::Palette& colours = palette::current();
  std::vector<const Role*> roles;
  for (const Role& role : guild.roles)
    if (std::ranges::count(ids, role.id) > 0) roles.push_back(&role);
  std::ranges::stable_sort(roles, std::greater(), &Role::position);

  Vec2 left{cell.min.x, cell.center().y};
  for (size_t i = 0; i < roles.size(); ++i) {
    const Role& role = *roles[i];
    const size_t rest = roles.size() - i;
    const float room = cell.max.x - left.x - (rest > 1 ? COUNT_ROOM : 0);
    const float whole = text_width(ui, role.name, fonts::plain(12)) + 26;
    // The highest role shows even where its name must be cut.
    if (whole > room && (i > 0 || room < NARROWEST)) {
      ui.painter().text(left + Vec2{2, 0}, LEFT_CENTER, fmt::format("+{}", rest), fonts::plain(12), colours.text_muted);
      return;
    }
    const float width = std::min(whole, room);
    ui.painter().rect(Rect::anchored(left, {width, 22}, LEFT_CENTER), CornerRadii::same(6), palette::faint(20));
    ui.painter().circle(left + Vec2{11, 0}, 4,
                        role.color ? colour_math::from_rgb(role.color) : colours.interactive_normal);
    paint_line(ui, left + Vec2{19, 0}, role.name, fonts::plain(12), colours.header_primary, width - 22);
    left.x += width + 4;
  }
}

void draw_row(App& app, Ui& ui, const Guild& guild, const FoundMember& found, const Columns& columns) {
  const store::Store& store = app.store();
  const User& user = found.user;
  const std::string_view name = store::name_in(store, guild.id, {}, user);
  const Response row = ui.allocate({ui.available_width(), ROW}, {.click = true});
  const Rect& rect = row.rect;
  row.describe(WidgetNode::Label, name);
  if (row.contains_pointer()) ui.painter().rect(rect, CornerRadii::same(6), palette::faint(10));
  paint_rule_below(ui, rect);

  paint_name(ui, cell(columns, rect, Name), user, name, store::is_timed_out(store, guild.id, user.id));
  if (found.joined_ms)
    draw_time(ui, cell(columns, rect, MemberSince), Id::of("member_since", user.id), *found.joined_ms,
              columns.with_times);
  draw_time(ui, cell(columns, rect, JoinedDiscord), Id::of("joined_discord", user.id), created_ms(user.id),
            columns.with_times);
  draw_join_method(ui, cell(columns, rect, JoinMethod), found);
  if (const store::Member* member = store::member(store, guild.id, user.id))
    paint_roles(ui, cell(columns, rect, Roles), guild, member->roles);

  const Rect place = Rect::around({rect.max.x - 20, rect.center().y}, {32, 32});
  const IconLook look{.glyph = 16, .tooltip = "More Options", .fill = Shades{.lit = palette::faint(31)}};
  name_next(ui, i18n::translate("More Options"), display_name(user));
  const bool is_clicked = icon_button_at(ui, place, Id::of("member_options", user.id), icons::MORE, look).clicked();
  if (!is_clicked && !row.secondary_clicked()) return;
  const Vec2 below{place.max.x - 220, place.max.y + 4};
  app.later([member = moderation::Member{guild.id, user}, at = is_clicked ? below : row.pointer_pos().value_or(below)](
                App& app) { moderation::member_menu::open(app, member, at); });
}

}

void draw_member_table(App& app, Ui& ui, const Guild& guild, std::span<const FoundMember> members) {
  const Rect titles = ui.allocate({ui.available_width(), 28}).rect;
  Columns columns;
  if (has_room_for_all(ui, titles)) columns.starts = COLUMN_STARTS;
  columns.with_times = has_room_for_times(ui, cell(columns, titles, JoinedDiscord).width());
  for (size_t column = 0; column < std::size(TITLES); ++column) {
    const Rect place = cell(columns, titles, column);
    if (place.width() <= 0) continue;
    paint_fitted_caption(ui, {place.min.x, place.center().y}, LEFT_CENTER, i18n::translate(TITLES[column]),
                         fonts::bold(12), palette::current().text_muted, place.width());
  }
  paint_rule_below(ui, titles);
  settings_frame::visible_rows(ui, members.size(), ROW,
                               [&](Ui& ui, size_t row) { draw_row(app, ui, guild, members[row], columns); });
}

}
