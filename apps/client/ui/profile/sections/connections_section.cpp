/*
 * Lists the accounts that a profile links to, each with a platform tile, a name, and where known
 * an age line and statistics. draw_account adds up the height first, allocates one block and then
 * has the helpers paint at fixed positions inside it. A changed row size therefore has to be
 * changed both in that sum and in the painting. The user's own profile also gets a link that leads
 * to the settings for connections.
 */
#include "ui/profile/sections/connections_section.h"

#include <algorithm>

#include "app/wishes/settings.h"
#include "local/prefs/privacy.h"
#include "style/fonts.h"
#include "text/format/time_texts.h"
#include "text/sentence.h"
#include "ui/connections/platforms.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/profile_body.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"

namespace ui::profile {
namespace {

constexpr float TILE = 24, TEXT = 32, LINE = 18;

void draw_tile(Ui& ui, const Rect& tile, const ConnectedAccount& account) {
  ui.painter().rect(tile, CornerRadii::same(8), palette::WHITE, {1, palette::current().border});
  const std::string mark = connections::platform_mark(ui.ctx(), account.type, connections::Ground::White);
  if (!mark.empty()) Image{.uri = mark}.paint(ui, Rect::around(tile.center(), {18, 18}));
  // Type and account id together make the widget id, so that two accounts on one platform stay
  // distinct.
  tooltip(ui.interact(tile, Id::of("conn_tile", account.type, account.id), Sense::hover()),
          Caption(connections::platform_name(account.type)));
}

// The point is the left end of the name's middle line, not its top corner.
void draw_name(Ui& ui, const ShownPerson& shown, Vec2 at, float width, const ConnectedAccount& account) {
  const std::string page = profile_url(account);
  const Colour ink = shown.colours.text_normal;
  // Room for the link icon is kept only if there is a page to open. The icon is 12 wide and
  // centred 10 behind the name, so it ends 16 behind it, within the 18.
  const float mark_room = page.empty() ? 0 : 18;
  const Rect name = paint_line(ui, at, account.name, fonts::plain(14), ink, width - mark_room);
  const Rect area{{at.x, at.y - LINE / 2}, {name.max.x + mark_room, at.y + LINE / 2}};
  const Response link =
      ui.interact(area, Id::of("conn_name", account.type, account.id), page.empty() ? Sense::hover() : Sense::clicks());
  // The tooltip gives the full name only where it had to be cut. With a width of 200 and a page,
  // that is a name wider than 182.
  if (text_width(ui, account.name, fonts::plain(14)) > width - mark_room) tooltip(link, Caption(account.name));
  if (page.empty()) return;
  paint_icon(ui.painter(), {name.max.x + 10, at.y}, icons::OPEN_OUTSIDE, 12, ink);
  const float line = name.max.y - 1.5f;
  if (is_lit(link)) ui.painter().segment({name.min.x, line}, {name.max.x, line}, {1, ink});
  if (link.hand().describe(WidgetNode::Link, account.name).clicked()) ui.ctx().open_url(page);
}

void draw_statistics(Ui& ui, const ShownPerson& shown, Vec2 at, const std::vector<connections::Statistic>& all) {
  constexpr Colour HIGHLIGHT{0, 128, 67, 255};
  const FontSpec font = fonts::plain(10);
  // The point serves as a pen that moves right after each piece. Nothing wraps, so all statistics
  // share the one row that draw_account reserved.
  for (const connections::Statistic& statistic : all) {
    const bool is_item = !statistic.game.empty();
    if (is_item) {
      const std::string mark = connections::platform_mark(ui.ctx(), statistic.game);
      Image{.uri = mark}.paint(ui, Rect::from_size(at - Vec2{0, 9}, {18, 18}));
      at.x += 22;
    }
    if (!statistic.value.empty()) {
      // The translated sentence is split around its placeholder, so the value stands wherever the
      // language puts it. Each piece starts at the right edge of the one before.
      for (const auto& [text, gap] : i18n::pieces_of(statistic.text, {{"n", statistic.value}}))
        at.x = ui.painter()
                   .text(at, LEFT_CENTER, gap ? statistic.value : text, gap && is_item ? fonts::bold(10) : font,
                         shown.colours.text_normal)
                   .max.x;
      at.x += 8;
      continue;
    }
    // A statistic without a value is a plain label, drawn as a pill with 8 of padding on either
    // side.
    const std::string_view label = i18n::translate(statistic.text);
    const float width = caption_size(ui.painter(), label, font).x + 16;
    ui.painter().rect(Rect::from_size(at - Vec2{0, 7}, {width, 14}), CornerRadii::same(7),
                      statistic.highlighted ? HIGHLIGHT : palette::faint(31));
    ui.painter().text(at + Vec2{8, 0}, LEFT_CENTER, label, font,
                      statistic.highlighted ? palette::WHITE : shown.colours.text_normal);
    at.x += width + 8;
  }
}

void draw_account(Ui& ui, const ShownPerson& shown, const ConnectedAccount& account) {
  const auto since = connections::created_ms(account.metadata);
  const auto statistics = connections::statistics(account.type, account.metadata);
  const bool has_items = std::ranges::any_of(statistics, [](const auto& statistic) { return !statistic.game.empty(); });
  const float last_row = has_items ? 22 : 16;
  // A name alone needs 18 and is raised to the tile's 24 below. With an age line and game
  // statistics the sum is 18 + 16 + 4 + 22 = 60.
  const float height = LINE + (since ? 16 : 0) + (statistics.empty() ? 0 : 4 + last_row);
  const Rect card = ui.allocate({ui.available_width(), std::max(height, TILE)}).rect;
  draw_tile(ui, Rect::from_size(card.min, {TILE, TILE}), account);
  // Text shorter than the tile is centred on it: for a lone name, (24 - 18) / 2 + 9 puts the
  // middle at 12, which is also the tile's middle. Taller text starts at the top.
  Vec2 at{card.min.x + TEXT, card.min.y + std::max((TILE - height) / 2, 0.f) + LINE / 2};
  draw_name(ui, shown, at, card.max.x - at.x, account);
  // The date is placed by its top edge, so the point moves from the middle of the name line to its
  // bottom.
  at.y += LINE / 2;
  if (since) {
    const std::string date = format::date(*since, format::DateLength::Profile);
    ui.painter().text(at, LEFT_TOP, i18n::translate_format("Member since {date}", {{"date", date}}), fonts::plain(12),
                      shown.colours.text_normal);
    at.y += 16;
  }
  draw_statistics(ui, shown, at + Vec2{0, 4 + last_row / 2}, statistics);
}

}

void draw_connections(App& app, Ui& ui, const ShownPerson& shown) {
  const auto& streaming = app.state<prefs::StreamerMode>();
  const bool is_hidden = shown.is_me && streaming.streamer_mode && streaming.streamer_hide_personal;
  // Streamer mode hides the section only on the user's own profile. An empty list also ends it for
  // others, but not for the user, who still needs the link to add an account.
  if (!shown.profile || (shown.profile->connected_accounts.empty() && !shown.is_me) || is_hidden) return;
  ui.space(24);
  section_heading(ui, shown.colours, "Connections");
  ui.space(12);
  bool is_first = true;
  for (const ConnectedAccount& account : shown.profile->connected_accounts) {
    // Gaps go between accounts, not before the first. The flag stays true for an empty list, so
    // the link below then follows the heading without a second gap.
    if (!std::exchange(is_first, false)) ui.space(16);
    draw_account(ui, shown, account);
  }
  if (!shown.is_me) return;
  if (!is_first) ui.space(16);
  const std::string caption = "+  " + std::string(i18n::translate("Add Connection"));
  if (!inline_link(ui, caption, fonts::plain(14), shown.colours.text_link).clicked()) return;
  // The profile is queued to close before the settings are queued to open.
  app.later(close_full_profile);
  app.later(wishes::OpenUserSettings{"CONNECTED_APPS"});
}

}
