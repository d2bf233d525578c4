/*
 * Draws what a voice channel shows before the user joins it: its name, who is there and a button
 * to join. Everything is placed by its vertical distance from the middle of the area. If the user
 * has a call already, further lines tell what joining would do to it.
 */
#include "ui/call/join_screen.h"

#include <algorithm>
#include <span>

#include <fmt/format.h>

#include "calls/connection.h"
#include "store/names.h"
#include "store/voice_states.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/call/call_pieces.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::call {
namespace {

std::string head_count(size_t people) {
  if (people == 0) return std::string(i18n::translate("No one is in voice right now."));
  if (people == 1) return std::string(i18n::translate("1 person is in voice"));
  return i18n::translate_format("{n} people are in voice", {{"n", people}});
}

// The list must not be empty, as shown - 1 would wrap around; the caller checks that.
void paint_avatar_row(App& app, Ui& ui, Vec2 center, std::span<const Snowflake> people) {
  constexpr size_t MOST = 8;
  constexpr float AVATAR = 36, STEP = 30, COUNTER = 40;
  const size_t shown = std::min(people.size(), MOST), more = people.size() - shown;
  // Ten people give 8 avatars and a "+2": 7 * 30 + 36 + 40 is 286 wide, and the first centre lies
  // 125 left of the middle.
  const float width = float(shown - 1) * STEP + AVATAR + (more ? COUNTER : 0);
  Vec2 at = center + Vec2{(AVATAR - width) / 2, 0};
  for (const Snowflake user : people.first(shown)) {
    // Avatars are 36 wide but only 30 apart. This disc, 2 larger all round, cuts a rim between
    // those that overlap.
    ui.painter().circle(at, 20, palette::current().bg_tertiary);
    paint_user_avatar(app, ui, Rect::around(at, {AVATAR, AVATAR}), user);
    at.x += STEP;
  }
  // The loop has moved the position one step past the last avatar, where the counter goes.
  if (more)
    ui.painter().text(at + Vec2{8, 0}, LEFT_CENTER, fmt::format("+{}", more), fonts::plain(14),
                      palette::current().text_muted);
}

}

void draw_join_screen(App& app, Ui& ui, const Rect& area, const Channel& channel) {
  const auto& colours = palette::current();
  const auto at = [&](float y) { return area.center() + Vec2{0, y}; };
  const auto people = store::voice_members(app.store(), channel.id);
  ui.painter().circle(at(-96), 38, palette::faint(36));
  paint_icon(ui.painter(), at(-96), icons::SOUND_ON, 30, colours.header_primary);
  paint_centred_line(ui, at(-32), channel.name, fonts::bold(24), colours.header_primary, area.width());
  ui.painter().text(at(2), CENTER, head_count(people.size()), fonts::plain(15), colours.text_muted);
  if (!people.empty()) paint_avatar_row(app, ui, at(48), people);

  // The row of avatars reaches from 28 to 68 below the middle, so the button moves from 54 down to
  // 110 to clear it.
  const Rect join = Rect::around(at(people.empty() ? 54 : 110), button_size(ui, "Join Voice", {156, 42}, 24));
  const Colour fill = palette::legible(palette::GREEN, palette::WHITE);  // its caption is white
  const ButtonLook look{.text_size = 15, .fill = Shades{fill, palette::GREEN}};
  // Only the id is captured, so the later call doesn't depend on the channel reference.
  if (button_at(ui, join, Id::of("call_join"), "Join Voice", look).must_be_seen().clicked())
    app.later([id = channel.id](App& app) { voice_call::join_voice(app, id); });
  if (const voice_call::VoiceCall* other = voice_call::current(app)) {
    // The current call was moved out of this very channel. The notice goes above the icon, and the
    // warning below the button shows as well.
    if (other->moved_from == channel.id) {
      const std::string moved = i18n::translate_format("You were moved to {channel}.",
                                                       {{"channel", store::channel_name(app.store(), other->channel)}});
      paint_centred_line(ui, at(-158), moved, fonts::bold(15), colours.header_primary, area.width());
    }
    const std::string warning =
        i18n::translate_format("You'll leave {other}.", {{"other", store::channel_name(app.store(), other->channel)}});
    paint_centred_line(ui, join.center() + Vec2{0, 37}, warning, fonts::plain(13), colours.text_muted, area.width());
  }
}

}
