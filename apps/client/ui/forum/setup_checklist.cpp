/*
 * Draws the "Get Started" box that guides those who manage a new forum through its setup.
 * draw_setup_checklist asks is_offered first, then derives the steps from the store on each frame,
 * so their marks follow the forum's real state and no progress is stored. A click on a step runs
 * its action through app.later. The box goes away for good through dismiss, called by the cross or
 * by dismiss_once_done after a minute with all steps done; is_offered reads what dismiss saved.
 */
#include "ui/forum/setup_checklist.h"

#include <algorithm>

#include "app/settings/preferences.h"
#include "app/wishes/channel_settings.h"
#include "local/prefs/chat.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "ui/forum/post_bar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/painted_shapes.h"

namespace ui::forum {
namespace {

// The texts are kept untranslated and go through i18n when drawn. The roles point into the store,
// so the items are made anew for each frame.
struct SetupItem {
  const char *title, *description;
  bool is_done = false;
  app::Action action;
  bool needs_attention = false;
  std::vector<const Role*> roles{};
};

// One choice for all forums, not one for each.
struct Folding {
  bool is_folded = false;
  static constexpr auto lives = app::Lives::Program;
};

// `since` is in seconds, on the clock of the input's time.
struct AllDone {
  Snowflake forum;
  double since = 0;
};

// The forum's age comes from its id, and at exactly 15 days the box is still offered. If the
// user's permissions aren't known, it isn't.
bool is_offered(App& app, const Channel& forum) {
  constexpr int64_t NEW_FOR_MS = int64_t{15} * 24 * 3'600'000;
  if (forum.type != ChannelType::Forum || format::now_ms() - created_ms(forum.id) > NEW_FOR_MS) return false;
  const auto mine = store::my_channel_permissions(app.store(), forum.id);
  return mine && mine->has(MANAGE_CHANNELS) &&
         !std::ranges::count(app.state<prefs::Forums>().forum_setup_hidden, to_string(forum.id));
}

void dismiss(App& app, Snowflake forum) {
  auto& hidden = app.state<prefs::Forums>().forum_setup_hidden;
  // More than one dismissal may be queued for the same forum, so the id is added only if it isn't
  // there yet.
  if (!std::ranges::count(hidden, to_string(forum))) hidden.push_back(to_string(forum));
  prefs::save(app);
}

void dismiss_once_done(App& app, Snowflake forum, bool is_all_done) {
  constexpr double WHILE = 60;
  auto& done = app.state<AllDone>();
  const double now = app.ctx().input().time;
  // A step that is undone again stops the clock, and the minute starts over once all are done.
  if (!is_all_done) return void(done = {});
  if (done.forum != forum) done = {forum, now};
  // Nothing else may cause a frame while the user is idle, so one is requested for the moment the
  // minute ends: done since 100, a frame at 130 asks for another in 30 seconds, and the one at 160
  // dismisses.
  if (now < done.since + WHILE)
    app.ctx().request_redraw_after(done.since + WHILE - now);
  else
    app.later([=](App& app) { dismiss(app, forum); });
}

// The permissions in the forum of somebody who has only that role.
Permissions role_permissions(const Guild& guild, const Channel& forum, const Role& role) {
  Permissions given = role.permissions;
  // The everyone role has the guild's own id. All members have it, so its permissions are added to
  // those of the role.
  if (const auto everyone = std::ranges::find(guild.roles, guild.id, &Role::id); everyone != guild.roles.end())
    given.bits |= everyone->permissions.bits;
  // Administrators are not bound by a channel's overwrites, so those are skipped.
  if (given.has(ADMINISTRATOR)) return Permissions::all();
  // The overwrite for everyone goes first so that the role's own can overrule it: if everyone is
  // denied SEND_MESSAGES and the role is allowed it, the role may post. When the role is everyone
  // itself, the same overwrite is applied twice, which changes nothing.
  for (const Snowflake whose : {guild.id, role.id})
    for (const PermissionOverwrite& overwrite : forum.permission_overwrites)
      if (overwrite.id == whose) given.bits = (given.bits & ~overwrite.deny.bits) | overwrite.allow.bits;
  return given;
}

std::vector<const Role*> roles_that_may_post(const store::Store& store, const Channel& forum) {
  std::vector<const Role*> roles;
  const Guild* guild = store::guild(store, forum.guild_id.value_or(Snowflake{}));
  if (!guild) return roles;
  // In a forum hidden from everyone, the right to send is not enough: the role must be able to see
  // the forum too.
  const bool is_private = store::is_hidden_from_everyone(store, forum);
  for (const Role& role : guild->roles) {
    const Permissions given = role_permissions(*guild, forum, role);
    if (given.has(SEND_MESSAGES) && (!is_private || given.has(VIEW_CHANNEL))) roles.push_back(&role);
  }
  return roles;
}

std::vector<SetupItem> setup_items(const store::Store& store, const Channel& forum, bool has_posts) {
  const std::vector<const Role*> roles = roles_that_may_post(store, forum);
  // Looks for the role whose id is the guild's, which is the everyone role.
  const bool everyone_may_post = std::ranges::count(roles, forum.guild_id, &Role::id);
  using Open = wishes::OpenChannelSettings;
  const auto overview_at = [&](Open::Part part) { return Open{forum.id, "OVERVIEW", part}; };
  // The first step has three outcomes. If everyone may post, it is done; if only some roles may,
  // it needs attention; if none may, it is simply open. In the first two cases, the roles are
  // shown as chips.
  return {
      {"Set recommended permissions", "Forums that let everyone post typically see more engagement.", everyone_may_post,
       Open{forum.id, "PERMISSIONS"}, !roles.empty() && !everyone_may_post, roles},
      {"Create post guidelines", "Make rules for posters to follow.", bool(forum.topic), overview_at(Open::Guidelines)},
      {"Create tags", "Help people organize their posts into subcategories and filter searches.",
       !forum.available_tags.empty(), overview_at(Open::Tags)},
      {"Set a default reaction for posts", "Choose the default emoji people will use to react to a post.",
       bool(forum.default_reaction_emoji), overview_at(Open::DefaultReaction)},
      {"Make the first post!", "Start the conversation and get things going.", has_posts, focus_post_bar}};
}

// Two arrows on the rising diagonal: apart to unfold, together to fold.
void paint_fold_icon(Painter& painter, Vec2 center, bool is_folded, Colour colour) {
  const LineStyle line{1.5f, colour};
  // The second arrow is the first one mirrored through the center. For the upper right one,
  // folded, the tip is at (6, -6) with arms to (2, -6) and (6, -2); unfolded, the head sits at the
  // inner end and its arms point outward.
  for (const float way : {-1.f, 1.f}) {
    const Vec2 inner = center + Vec2{1.5f, -1.5f} * way, outer = center + Vec2{6, -6} * way;
    const Vec2 tip = is_folded ? outer : inner;
    const float arm = (is_folded ? -4 : 4) * way;
    painter.segment(inner, outer, line);
    painter.polyline({tip + Vec2{arm, 0}, tip, tip - Vec2{0, arm}}, line);
  }
}

void draw_header(App& app, Ui& ui, Snowflake forum, size_t done, size_t total, bool is_folded) {
  constexpr Vec2 BUTTON{24, 24};
  const palette::Palette& colours = palette::current();
  const Rect row = ui.allocate({ui.available_width(), BUTTON.y}).rect;
  const float y = row.center().y;
  Painter& painter = ui.painter();
  const Rect title = painter.text({row.min.x, y}, LEFT_CENTER, i18n::translate("Get Started"), fonts::bold(16),
                                  colours.header_primary);
  const std::string progress =
      i18n::translate_format("({done} of {total} Completed)", {{"done", done}, {"total", total}});
  const Rect counted =
      painter.text({title.max.x + 8, y}, LEFT_CENTER, progress, fonts::medium(16), colours.header_primary);

  // The buttons are placed from the right edge inward, and the note further down is placed to the
  // left of them.
  const Rect cross{row.max - BUTTON, row.max}, arrows = cross.moved({-BUTTON.x, 0});
  const Response fold =
      icon_button_at(ui, arrows, Id::of("forum_setup_fold"), "", {.tooltip = is_folded ? "Expand" : "Collapse"});
  paint_fold_icon(painter, arrows.center(), is_folded,
                  is_lit(fold) ? colours.interactive_active : colours.interactive_normal);
  if (fold.clicked()) app.later([=](App& app) { app.state<Folding>().is_folded = !is_folded; });
  if (close_button_at(ui, cross, Id::of("forum_setup_dismiss"), {.tooltip = "Dismiss"}).clicked())
    app.later([=](App& app) { dismiss(app, forum); });

  const std::string_view note = i18n::translate("Only moderators can see this");
  const float left = arrows.min.x - 4 - caption_size(painter, note, fonts::plain(12)).x;
  // The note needs 24 to its left for its icon and a gap. If the progress text ends at 300, the
  // note must start at 324 or later, or it is left out.
  if (left - 24 < counted.max.x) return;
  painter.text({left, y}, LEFT_CENTER, note, fonts::plain(12), colours.text_normal);
  paint_icon(painter, {left - 10, y}, icons::MODERATORS_ONLY, 12, colours.text_normal);
}

void paint_mark(Painter& painter, Vec2 center, const SetupItem& item) {
  const palette::Palette& colours = palette::current();
  if (item.needs_attention) {
    painter.circle(center, 10, colours.danger);
    painter.text(center, CENTER, "!", fonts::bold(14), palette::WHITE);
  } else if (item.is_done) {
    painter.circle(center, 10, {0, 128, 67, 255});
    paint_check_mark(painter, center, 18, palette::WHITE);
  } else {
    painter.circle(center, 9, {}, {2, colours.interactive_normal});
  }
}

// Paints as many roles as fit into the room.
void paint_role_chips(Ui& ui, Rect room, const std::vector<const Role*>& roles) {
  // `room` is a copy whose left edge moves past each chip. The first role that doesn't fit ends
  // the row, even if a later one is narrower.
  constexpr uint32_t PLAIN = 0xC4C9CE;
  const palette::Palette& colours = palette::current();
  for (const Role* role : roles) {
    // The 26 are 18 before the name, where the dot is, and 8 after it.
    const Rect chip = Rect::from_size(room.min, {text_width(ui, role->name, fonts::medium(14)) + 26, room.height()});
    if (chip.max.x > room.max.x) return;
    const Vec2 left{chip.min.x, chip.center().y};
    ui.painter().rect(chip, CornerRadii::same(4), colours.gradient ? Colour{} : colours.bg_secondary,
                      {1, colours.border});
    // A role color of 0 means that the role has none.
    ui.painter().circle(left + Vec2{10, 0}, 4, colour_math::from_rgb(role->color ? role->color : PLAIN));
    paint_line(ui, left + Vec2{18, 0}, role->name, fonts::medium(14), colours.text_normal);
    room.min.x = chip.max.x + 4;
  }
}

bool draw_item(Ui& ui, const SetupItem& item) {
  constexpr float INDENT = 54, END = 38, CHIP = 30;
  const palette::Palette& colours = palette::current();
  const Colour ink = colours.text_normal.scaled(item.is_done ? 0.5f : 1);
  const float room = ui.available_width() - INDENT - END;
  // Laid out before the row is made, because the wrapped height decides how high the row must be.
  // A description 20 high ends at 56, which gives a row of 68, or of 106 with role chips.
  const GalleyRef description = ui.painter().layout(i18n::translate(item.description), fonts::plain(14), ink, room);
  const float text_end = 36 + description->rect.height();
  const Response card =
      list_row(ui, {.name = i18n::translate(item.title),
                    .height = text_end + 12 + (item.roles.empty() ? 0 : CHIP + 8),
                    .radius = 8,
                    .fill = Shades{colours.gradient ? Colour{} : colours.bg_primary, colours.bg_selected}});
  const Vec2 corner = card.rect.min;
  paint_mark(ui.painter(), corner + Vec2{28, 32}, item);
  paint_fitted_caption(ui, corner + Vec2{INDENT, 22}, LEFT_CENTER, i18n::translate(item.title), fonts::medium(16),
                       item.is_done ? ink : colours.header_primary, room);
  ui.painter().galley(corner + Vec2{INDENT, 36}, description, ink);
  // Without roles this paints nothing, and the height above has no space for it.
  paint_role_chips(ui, Rect::from_size(corner + Vec2{INDENT, text_end + 8}, {room, CHIP}), item.roles);
  paint_icon(ui.painter(), {card.rect.max.x - 24, corner.y + 28}, icons::SUBMENU, 12, colours.text_normal);
  return card.clicked();
}

}

void draw_setup_checklist(App& app, Ui& ui, const Channel& forum) {
  if (!is_offered(app, forum)) return;
  const bool has_posts = !store::threads_of(app.store(), forum.id).empty();
  const std::vector<SetupItem> items = setup_items(app.store(), forum, has_posts);
  const size_t done = size_t(std::ranges::count(items, true, &SetupItem::is_done));
  // Runs on folded boxes too, so the minute passes whether or not the steps are in sight.
  dismiss_once_done(app, forum.id, done == items.size());

  const palette::Palette& colours = palette::current();
  const Frame box{.inner = Margin::same(16),
                  .outer = {.bottom = 16},
                  .corners = CornerRadii::same(12),
                  .fill = colours.gradient ? Colour{} : colours.bg_secondary_alt,
                  .line = {1, colours.border}};
  box.show(ui, [&](Ui& ui) {
    // Without posts, the box is shown unfolded whatever the user chose before.
    const bool is_folded = has_posts && app.state<Folding>().is_folded;
    draw_header(app, ui, forum.id, done, items.size(), is_folded);
    if (is_folded) return;
    ui.space(8);
    for (const SetupItem& item : items) {
      ui.space(8);
      if (draw_item(ui, item)) app.later(item.action);
    }
  });
}

}
