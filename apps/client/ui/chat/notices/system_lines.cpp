#include "ui/chat/notices/system_lines.h"

#include <algorithm>

#include "discord/model/message_type.h"
#include "store/store.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "text/format/local_time.h"
#include "ui/widgets/author_look.h"
#include "ui/widgets/icons.h"

namespace ui::chat {
namespace {

constexpr Colour PINK{255, 115, 250, 255};

enum class Sign : uint8_t { Dot, ArrowRight, ArrowLeft, Glyph, Bars };
enum class Ink : uint8_t { Muted, Green, Danger, Pink };

struct SystemLine {
  uint8_t type;
  Sign sign = Sign::Dot;
  Ink ink = Ink::Muted;
  const char* glyph = "";
  float size = 16;
};

constexpr SystemLine SYSTEM_LINES[] = {
    {message_type::RECIPIENT_ADDED, Sign::ArrowRight, Ink::Green},
    {message_type::RECIPIENT_REMOVED, Sign::ArrowLeft, Ink::Danger},
    {message_type::CALL, Sign::Glyph, Ink::Green, icons::CALL, 18},
    {message_type::NAME_CHANGED, Sign::Glyph, Ink::Muted, icons::EDIT},
    {message_type::ICON_CHANGED, Sign::Glyph, Ink::Muted, icons::EDIT},
    {message_type::PIN, Sign::Glyph, Ink::Muted, icons::PIN},
    {message_type::JOINED, Sign::ArrowRight, Ink::Green},
    {message_type::BOOSTED, Sign::Glyph, Ink::Pink, icons::NITRO},
    {message_type::BOOSTED_TO_LEVEL_1, Sign::Glyph, Ink::Pink, icons::NITRO},
    {message_type::BOOSTED_TO_LEVEL_2, Sign::Glyph, Ink::Pink, icons::NITRO},
    {message_type::BOOSTED_TO_LEVEL_3, Sign::Glyph, Ink::Pink, icons::NITRO},
    {message_type::THREAD_STARTED, Sign::Glyph, Ink::Muted, icons::THREAD, 18},
    {message_type::POLL_RESULT, Sign::Bars},
    {message_type::FRIEND_ACCEPTED, Sign::Glyph, Ink::Green, icons::IS_FRIEND, 18},
};

const SystemLine* line_of(uint8_t type) {
  const auto line = std::ranges::find(SYSTEM_LINES, type, &SystemLine::type);
  return line == std::end(SYSTEM_LINES) ? nullptr : line;
}

Colour colour_of(Ink ink) {
  switch (ink) {
  case Ink::Muted:
    return palette::current().text_muted;
  case Ink::Green:
    return palette::legible(palette::GREEN);
  case Ink::Danger:
    return palette::legible(palette::current().danger);
  case Ink::Pink:
    break;
  }
  return PINK;
}

void paint_arrow(Painter& painter, Vec2 center, float direction, Colour colour) {
  const auto from = [&](float x, float y) { return center + Vec2{x * direction, y}; };
  painter.segment(from(-7, 0), from(7, 0), {2, colour});
  painter.polyline({from(2, -5), from(7, 0), from(2, 5)}, {2, colour});
}

void paint_bars(Painter& painter, Vec2 center, Colour colour) {
  constexpr float WIDTHS[] = {12, 8, 10};
  float y = center.y - 6;
  for (const float width : WIDTHS) {
    painter.rect(Rect::from_size({center.x - 7, y}, {width, 2}), CornerRadii::same(1), colour);
    y += 5;
  }
}

}

bool is_system_message(const Message& message) {
  return message.type != message_type::AUTOMOD_ACTION && (line_of(message.type) || system_message_text(message, ""));
}

CallText call_message_text(const Message& message, std::string_view who, std::optional<Snowflake> me) {
  const auto began = format::unix_ms_of(message.timestamp);
  const auto ended = message.call ? format::unix_ms_of(message.call->ended_timestamp) : std::nullopt;
  if (!began || !ended) return {i18n::translate_format("{who} started a call.", {{"who", who}})};

  const std::string duration = format::call_duration(uint64_t(std::max<int64_t>(0, *ended - *began)) / 1000);
  const bool took_part = !me || *me == message.author.id ||
                         std::ranges::find(message.call->participants, *me) != message.call->participants.end();
  const char* sentence = took_part ? "{who} started a call that lasted {duration}."
                                   : "You missed a call from {who} that lasted {duration}.";
  return {i18n::translate_format(sentence, {{"who", who}, {"duration", duration}}), !took_part};
}

std::optional<std::string> system_sentence(App& app, const Message& message) {
  const std::string_view who = author_name(app.store(), message);
  if (message.type != message_type::CALL) return system_message_text(message, who);
  const auto& me = app.store()->me;
  return call_message_text(message, who, me ? std::optional(me->id) : std::nullopt).sentence;
}

void paint_system_icon(Ui& ui, const Rect& cell, const Message& message, std::optional<Snowflake> me) {
  const SystemLine* line = line_of(message.type);
  const SystemLine& look = line ? *line : SystemLine{};
  const bool missed = message.type == message_type::CALL && call_message_text(message, "", me).missed;
  const Colour colour = colour_of(missed ? Ink::Danger : look.ink);
  switch (look.sign) {
  case Sign::Dot:
    return ui.painter().circle(cell.center(), 2, colour);
  case Sign::ArrowRight:
    return paint_arrow(ui.painter(), cell.center(), 1, colour);
  case Sign::ArrowLeft:
    return paint_arrow(ui.painter(), cell.center(), -1, colour);
  case Sign::Glyph:
    return paint_icon(ui.painter(), cell.center(), look.glyph, look.size, colour);
  case Sign::Bars:
    return paint_bars(ui.painter(), cell.center(), colour);
  }
}

}
