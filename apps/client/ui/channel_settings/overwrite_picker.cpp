/*
 * Offers the roles and members that have no overwrite in a channel yet, in a popout with a search
 * field. While it is open, draw_body draws the field, has find_candidates bring the lists up to
 * date, and draws them as rows. A click or Enter becomes an overwrite with only its holder filled
 * in, which is returned up to the caller in the same frame; the channel itself isn't changed here.
 * The Picker holds the search and its results between frames, and is reset when the popout closes
 * or something is picked.
 */
#include "ui/channel_settings/overwrite_picker.h"

#include <algorithm>
#include <tuple>

#include "app/member_requests.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/names.h"
#include "store/users.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/alphabet.h"
#include "toolkit/groups.h"
#include "ui/settings_frame/paged_list.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/no_match.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/text_fields.h"

namespace ui::channel_settings {
namespace {

constexpr float ROW = 34;
constexpr size_t MOST_MEMBERS = 50;

struct Candidates {
  std::vector<Snowflake> roles, members;
};

// The results are kept as ids, and each row looks up its role or user again when it is drawn.
// `found_for` is empty in a fresh picker, so its first frame always searches.
struct Picker {
  bool is_open = false;
  std::string search;
  Candidates found;
  std::optional<std::tuple<std::string, uint32_t, uint32_t, uint32_t>> found_for;  // the search, the store's revisions
};

bool is_listed(const Channel& channel, Snowflake id) {
  // The @everyone role has the same id as its server. It counts as listed even if the channel has
  // no overwrite for it, so it is never offered.
  return id == channel.guild_id || std::ranges::count(channel.permission_overwrites, id, &PermissionOverwrite::id) > 0;
}

std::vector<Snowflake> find_roles(const Guild& guild, const Channel& channel, const text::SearchText& query) {
  std::vector<std::pair<int64_t, Snowflake>> found;
  // The position is negated so that an ascending sort puts the highest role first: positions 2 and
  // 7 become -2 and -7, and -7 comes first. Roles with equal positions are ordered by id.
  for (const Role& role : guild.roles)
    if (!is_listed(channel, role.id) && query.is_in(role.name)) found.emplace_back(-int64_t(role.position), role.id);
  std::ranges::sort(found);
  std::vector<Snowflake> ids;
  for (const auto& [rank, id] : found) ids.push_back(id);
  return ids;
}

std::vector<Snowflake> find_members(const store::Store& store, const Channel& channel, const text::SearchText& query) {
  const auto* members = store::members_of(store, *channel.guild_id);
  // No member list for this server gives no candidates, which isn't an error.
  if (!members) return {};
  std::vector<std::pair<std::string, Snowflake>> found;
  for (const auto& [id, member] : *members) {
    const User* user = store::user(store, id);
    if (!user || is_listed(channel, id)) continue;
    const std::string_view name = store::name_in(store, channel.guild_id, {}, *user);
    // Matches the name shown in this server as well as the username, but sorts by the shown name.
    // The id settles ties, so the order is stable between searches.
    if (query.is_in(name) || query.is_in(user->username)) found.emplace_back(i18n::place_in_alphabet(name), id);
  }
  // Capped before the sort, because partial_sort must not be told to go past the end. With 3000
  // matches only the first 50 are put in order; with 3, all of them are.
  const size_t count = std::min(found.size(), MOST_MEMBERS);
  std::ranges::partial_sort(found, found.begin() + ptrdiff_t(count));
  std::vector<Snowflake> ids;
  for (const auto& [name, id] : std::span(found).first(count)) ids.push_back(id);
  return ids;
}

void find_candidates(const store::Store& store, const Channel& channel, Picker& picker) {
  const store::Revisions& revisions = store->revisions;
  // All that the lists depend on. The channels' revision is part of it because the channel's
  // overwrites decide who is left out: once one is added, its holder has to disappear from the
  // list.
  const std::tuple sources{picker.search, revisions.guilds, revisions.channels, revisions.people};
  const Guild* guild = store::guild(store, *channel.guild_id);
  // The exchange both compares and remembers, so an unchanged frame costs no search. The check for
  // the guild has to come first: otherwise the sources would be marked as searched without a
  // result, and the lists would stay as they are once the guild is there.
  if (!guild || std::exchange(picker.found_for, sources) == sources) return;
  const text::SearchText query(text::trim(picker.search));
  picker.found = {find_roles(*guild, channel, query), find_members(store, channel, query)};
}

// The overwrite that Enter in the search field picks.
std::optional<PermissionOverwrite> first_of(const Candidates& found) {
  // Roles come before members, in the order in which the sections are drawn, so this is the
  // topmost row.
  if (!found.roles.empty()) return PermissionOverwrite{.id = found.roles.front()};
  if (!found.members.empty()) return PermissionOverwrite{.id = found.members.front(), .for_member = true};
  return {};
}

Response draw_choice(Ui& ui, std::string_view name, const char* tag, bool enter_picks) {
  const Colour lit = palette::faint(20);
  // The row that Enter would pick is lit even without the pointer on it.
  const Response row = list_row(ui, {.name = name, .height = ROW, .fill = Shades{enter_picks ? lit : Colour{}, lit}});
  if (enter_picks) speak_choice(ui.ctx(), row, name);
  ui.painter().text({row.rect.max.x - 8, row.rect.center().y}, RIGHT_CENTER, i18n::translate(tag), fonts::plain(12),
                    palette::current().text_muted);
  return row;
}

bool draw_role(Ui& ui, const Role& role, bool enter_picks) {
  const palette::Palette& colours = palette::current();
  const Response row = draw_choice(ui, role.name, "Role", enter_picks);
  const Vec2 left{row.rect.min.x, row.rect.center().y};
  const Colour own = colour_math::from_rgb(role.color);
  // A colour of 0 means that the role has none, so the theme's is used. The dot shows the role's
  // exact colour, while the name gets a version that can be read on the background.
  ui.painter().circle(left + Vec2{14, 0}, 5, role.color ? own : colours.interactive_normal);
  paint_line(ui, left + Vec2{28, 0}, role.name, fonts::plain(14),
             role.color ? palette::legible(own) : colours.text_normal, row.rect.width() - 78);
  // The name starts 28 from the left, so taking off 78 ends it 50 before the right edge, clear of
  // the tag.
  return row.clicked();
}

bool draw_member(Ui& ui, const User& user, std::string_view name, bool enter_picks) {
  const palette::Palette& colours = palette::current();
  const Response row = draw_choice(ui, name, "Member", enter_picks);
  const Vec2 left{row.rect.min.x + 37, row.rect.center().y};
  // Leaves 62 at the right for the tag "Member", which is longer than "Role".
  const float limit = row.rect.max.x - 62;
  paint_avatar(ui, Rect::around(left - Vec2{19, 0}, {22, 22}), avatar_url(user, 48), name);
  const float next = paint_line(ui, left, name, fonts::plain(14), colours.header_primary, limit - left.x).max.x + 6;
  // The username only gets the room that the name leaves over. With 16 or less it is dropped,
  // rather than cut down to a few letters.
  if (next + 16 < limit)
    paint_line(ui, {next, left.y}, user.username, fonts::plain(12.5f), colours.text_muted, limit - next);
  return row.clicked();
}

void draw_section(Ui& ui, const char* title, std::span<const Snowflake> ids, FunctionRef<void(Ui&, Snowflake)> draw) {
  if (ids.empty()) return;
  ui.space(6);
  label(ui, title, fonts::bold(11), palette::current().text_muted);
  ui.space(4);
  // A scope for each section keeps the ids of role rows and member rows apart.
  ui.scope(Id::of(std::string_view(title)), [&](Ui& ui) {
    // The height given here has to be the one that draw_choice gives its rows, or the scrolled
    // position and the rows would no longer match.
    settings_frame::visible_rows(ui, ids.size(), ROW, [&](Ui& ui, size_t row) { draw(ui, ids[row]); });
  });
}

std::optional<PermissionOverwrite> draw_candidates(const store::Store& store, Ui& ui, Snowflake guild,
                                                   const Candidates& found,
                                                   const std::optional<PermissionOverwrite>& enters_pick) {
  std::optional<PermissionOverwrite> picked;
  const auto enter_picks = [&](Snowflake id) { return enters_pick && enters_pick->id == id; };
  constexpr float HIGHEST = 280, SEARCH = 110;
  // SEARCH is the height kept free for what is around the list. In a window 300 high the list gets
  // 190; from 390 on it stays at 280.
  const float height = std::min(HIGHEST, ui.ctx().screen_rect().height() - SEARCH);
  ScrollArea{.id = Id::of("overwrite_candidates"), .max_size = {1e9f, height}}.show(ui, [&](Ui& ui) {
    draw_section(ui, "ROLES", found.roles, [&](Ui& ui, Snowflake id) {
      // An id that the store no longer knows draws no row.
      if (const Role* role = store::role(store, guild, id); role && draw_role(ui, *role, enter_picks(id)))
        picked = {.id = id};
    });
    draw_section(ui, "MEMBERS", found.members, [&](Ui& ui, Snowflake id) {
      const User* user = store::user(store, id);
      if (user && draw_member(ui, *user, store::name_in(store, guild, {}, *user), enter_picks(id)))
        picked = {.id = id, .for_member = true};
    });
  });
  return picked;
}

std::optional<PermissionOverwrite> draw_body(App& app, Ui& ui, const Channel& channel, Picker& picker) {
  ui.spacing() = {};
  field_label(ui, "Add:");
  const FieldAnswer field = text_field(ui, {.text = picker.search,
                                            .id = Id::of("overwrite_search"),
                                            .label = in_field("Role/Member"),
                                            .limit = 100,
                                            .takes_focus = true});
  const std::string query(text::trim(picker.search));
  // Asked only when the text changes, not in each frame. The answer isn't awaited: new members
  // appear when the store's revision changes and find_candidates searches again.
  if (field.changed && !query.empty()) app::search_members(app, *channel.guild_id, query);

  find_candidates(app.store(), channel, picker);
  const Candidates& found = picker.found;
  if (found.roles.empty() && found.members.empty()) {
    ui.space(12);
    const Caption text = query.empty() ? "Every role is here already. Type to find members."
                                       : "No roles or members match. Members are looked up as you type.";
    speak_no_match(ui, text);
    label(ui, text, fonts::plain(13), palette::current().text_muted);
    return {};
  }
  // With nothing typed, Enter picks nothing, so that a stray key press right after opening doesn't
  // add the topmost role.
  const auto enters_pick = query.empty() ? std::nullopt : first_of(found);
  const auto picked = draw_candidates(app.store(), ui, *channel.guild_id, found, enters_pick);
  walk_with_arrows(ui.ctx(), ui.layer());
  // Enter goes before a click in the same frame.
  return field.submitted && enters_pick ? enters_pick : picked;
}

}

std::optional<PermissionOverwrite> draw_overwrite_picker(App& app, Ui& ui, const Rect& button, const Channel& channel,
                                                         bool enabled) {
  auto& picker = settings_frame::state<Picker>(app);
  const IconLook look{.tooltip = "Add a role or member", .enabled = enabled, .active = picker.is_open};
  if (icon_button_at(ui, button, Id::of("add_overwrite"), icons::ADD, look).clicked())
    picker = {.is_open = !picker.is_open};
  if (!picker.is_open) return {};

  std::optional<PermissionOverwrite> picked;
  const popout::Popout popout{.id = "overwrite_picker",
                              .side = popout::Side::Below,
                              .opener = button,
                              .width = 320,
                              .frame = frames::popout(10),
                              .gap = 6};
  // The popout has to be shown before `picked` is tested, since its content sets it. `picked` is
  // separate from the picker, so it survives the reset.
  if (!popout::show(ui.ctx(), popout, [&](Ui& ui) { picked = draw_body(app, ui, channel, picker); }) || picked)
    picker = {};
  return picked;
}

}
