#include "ui/composer/typing_line.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <ranges>

#include "base/text/directions.h"
#include "discord/model/message_type.h"
#include "local/prefs/applied.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "store/typing.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "text/sentence.h"
#include "toolkit/movement.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/theme_gradient.h"
#include "ui/widgets/tooltips.h"

namespace ui::composer {
namespace {

constexpr float HEIGHT = 24, BESIDE_BOX = 8;  // the message list is wider than the message box

GalleyRef typing_text(const Painter& painter, const std::vector<const store::TypingEntry*>& typists) {
  using drawcore::text::SectionFormat;
  const palette::Palette& colours = palette::current();
  const SectionFormat name{.font = fonts::bold(12), .colour = colours.text_normal};
  const SectionFormat words{.font = fonts::medium(12), .colour = colours.text_muted};
  TextJob job;
  for (const auto& [text, gap] : i18n::pieces_of(typing_sentence(typists.size())))
    job.append(gap ? text::isolated(typists[text == "b"]->name) : text, 0, gap ? name : words);
  return painter.layout(std::move(job));
}

drawcore::Shape dots(Vec2 first, double time) {
  constexpr double CYCLE = 1.4, SPEED = 2.4, APART = 0.35;
  drawcore::shape::List all;
  for (int i = 0; i < 3; ++i) {
    double place = std::fmod(time * SPEED - APART * i, CYCLE);
    if (place < 0) place += CYCLE;
    const auto up = float(std::max(0., std::sin(place / CYCLE * 2 * std::numbers::pi)));
    all.push_back({drawcore::shape::CircleSpec{.center = first + Vec2{6.f * float(i), -2 * up},
                                               .radius = 2,
                                               .fill = palette::current().text_normal.scaled(0.5f + 0.5f * up)}});
  }
  return {std::move(all)};
}

// Without this, messages scrolled below the line would shine through its letters.
void paint_ground(Context& ctx, Painter& painter, Rect strip) {
  constexpr float SCROLL_BAR = 6;
  strip.min.x -= BESIDE_BOX;
  strip.max.x -= SCROLL_BAR;
  painter.rect(strip, {}, panel_fill(palette::current(), palette::current().bg_primary));
  paint_theme_gradient(ctx, painter, strip, 0, Pane::Base);
}

// Returns the x at which its text ends.
float draw_typists(App& app, Ui& ui, Painter& painter, Snowflake channel, const Rect& strip) {
  const auto typists = store::typists(app.store(), channel);
  if (typists.empty()) return strip.min.x;
  paint_ground(ui.ctx(), painter, strip);
  const bool moves = prefs::applied().appearance.open_animations && !prefs::applied().reduces_motion();
  const float middle = strip.center().y;
  const Vec2 first{strip.min.x + 20, middle};
  if (moves)
    paint_moving(ui.ctx(), painter, Pace::Smooth, [first](double time) { return Pose{dots(first, time), 0.05}; });
  else
    painter.add(dots(first, 0));
  const GalleyRef text = typing_text(painter, typists);
  painter.galley({strip.min.x + 40, std::round(middle - text->rect.height() / 2)}, text, {});
  return strip.min.x + 40 + text->rect.width();
}

struct SlowMode {
  double rest = 0;             // seconds until the service accepts another message from the user
  bool holds_message = false;  // the user has already written the next one
};

SlowMode rest_of_slow_mode(const store::Store& store, const Channel& channel) {
  const store::HistoryState* history = store::history(store, channel.id);
  if (!history) return {};
  const auto newest_first = history->messages | std::views::reverse;
  const auto taken = std::ranges::find_if(newest_first, [&](const Message& message) {
    return store::is_me(store, message.author.id) && !message.pending && !message.failed &&
           message.type != message_type::JOINED;
  });
  const double limit = store::slow_mode(store, channel.id);
  const double since =
      taken == newest_first.end() ? limit : double(format::now_ms() - store::written_ms(*taken)) / 1000;
  const double rest = std::clamp(limit - since, 0., limit);
  const bool is_sending = std::ranges::any_of(history->messages, &Message::pending);
  if (is_sending && rest == 0) return {limit, false};  // the message is being sent, not held back
  return {rest, is_sending};
}

void draw_slow_mode(App& app, Ui& ui, Painter& painter, const Channel& channel, const Rect& strip) {
  constexpr float ICON_ROOM = 24, BEHIND = 16;
  const uint32_t limit = store::slow_mode(app.store(), channel.id);
  if (limit == 0) return;
  const palette::Palette& colours = palette::current();
  const auto [rest, holds_message] = rest_of_slow_mode(app.store(), channel);
  const bool waits = rest > 0;
  const std::string rule = i18n::translate_format("One message every {time}.", {{"time", format::duration(limit)}});
  std::string text = waits ? format::media_duration(std::ceil(rest)) : std::string(i18n::translate("Slow mode"));
  const std::string reason = rule + " " + text;
  const float reason_width =
      ui.ctx().fonts().layout_unwrapped(reason, fonts::medium(12), colours.text_normal)->rect.width();
  if (holds_message && reason_width + ICON_ROOM + BEHIND <= strip.width()) text = reason;
  const Colour colour = waits ? colours.text_normal : colours.text_muted;
  const Rect painted =
      painter.text({strip.max.x - BEHIND, strip.center().y}, RIGHT_CENTER, text, fonts::medium(12), colour);
  const Vec2 icon{painted.min.x - 11, strip.center().y};
  paint_icon(painter, icon, icons::CLOCK, 12, colour);
  const Rect whole{{icon.x - 8, strip.min.y}, {painted.max.x, strip.max.y}};
  const Response place = ui.interact(whole, Id::of("slow_mode"), Sense::hover());
  tooltip(place, rule);
  if (waits) ui.ctx().request_redraw_after(rest - std::ceil(rest) + 1.02);
}

}

const char* typing_sentence(size_t people) {
  return people == 1 ? "{name} is typing…" : people == 2 ? "{a} and {b} are typing…" : "Several people are typing…";
}

void draw_typing_line(App& app, Ui& ui, const Channel& channel, const Rect& composer) {
  const Rect strip{{composer.min.x, composer.min.y - HEIGHT}, {composer.max.x, composer.min.y}};
  // Needs a layer of its own, since the message list is drawn later.
  Painter painter = ui.ctx().painter({Order::Middle, Id::of("typing")}, strip.grown(BESIDE_BOX, 0));
  const float typists_end = draw_typists(app, ui, painter, channel.id, strip);
  draw_slow_mode(app, ui, painter, channel, {{typists_end, strip.min.y}, strip.max});
}

}
