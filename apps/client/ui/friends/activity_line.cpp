/*
 * Chooses the one line that tells what a friend is doing, and paints it with an icon or emoji. The
 * choice runs through cases in a fixed order and the first that fits wins; the painter then works
 * from the resulting Line alone. activity_text is also open to other callers that need an
 * activity's wording.
 */
#include "ui/friends/activity_line.h"

#include <algorithm>
#include <optional>
#include <ranges>

#include "store/presences.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "ui/widgets/activity_summary.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui::friends {
namespace {

struct Line {
  std::string text;
  const char* icon = nullptr;
  std::optional<std::string> emoji{};  // the address of its picture
  size_t more = 0;                     // activities beside this one
};

// Streams show their title if they have one, and songs the text from activity_text. Other types
// show just the name, even if they have a state or details.
Line line_of(const Activity& activity) {
  if (activity.type == ActivityType::Listening) return {activity_text(activity), icons::HEADPHONES};
  if (activity.type != ActivityType::Streaming) return {activity.name, icons::GAME};
  return {activity.details.empty() ? activity.name : activity.details, icons::PLAY};
}

bool is_in_voice(const store::Store& store, Snowflake user) {
  return std::ranges::any_of(store->voice_channel_members,
                             [&](const auto& channel) { return std::ranges::count(channel.second, user) > 0; });
}

Line line_of(const store::Store& store, Snowflake user) {
  const std::string_view status = store::user_status(store, user);
  const Line plain{std::string(format::status_label(status))};
  // Must come before the activities are read, so that an offline friend shows no activity, voice
  // channel or custom status.
  if (status == "offline") return plain;
  const auto activities = store::activities(store, user);
  // Not const, because a filter view can't be iterated through a const object. Custom statuses are
  // left out here and considered last.
  auto doing = activities | std::views::filter([](const Activity& a) { return a.type != ActivityType::Custom; });
  if (!doing.empty()) {
    Line line = line_of(doing.front());
    // Counts the activities besides the shown one: three in all give 2, painted as "+2".
    line.more = size_t(std::ranges::distance(doing)) - 1;
    return line;
  }
  if (is_in_voice(store, user)) return {std::string(i18n::translate("In voice")), icons::SOUND_ON};
  const auto custom = activity_summary(activities).custom;
  return custom ? Line{.text = custom->text, .emoji = custom->emoji} : plain;
}

}

std::string activity_text(const Activity& activity) {
  std::string text = !activity.state.empty()     ? activity.state
                     : !activity.details.empty() ? activity.details
                                                 : activity.name;
  if (activity.name != "Spotify") return text;
  // Spotify separates its artists with semicolons.
  for (size_t at = 0; (at = text.find("; ", at)) != text.npos;) text[at] = ',';
  return text;
}

void paint_activity_line(Ui& ui, const store::Store& store, Snowflake user, Vec2 at, float width) {
  constexpr float EMOJI = 16, TO_MORE = 4;
  const Colour colour = palette::current().text_muted;
  const FontSpec font = fonts::plain(14);
  const Line line = line_of(store, user);
  const std::string more = line.more > 0 ? "+" + std::to_string(line.more) : "";
  // Reserves the room for the count first, so a long text is limited before it. With a width of
  // 200 from x 10 and a count 14 wide, the text may reach 210 - 18 = 192.
  const float right = at.x + width - (more.empty() ? 0 : TO_MORE + text_width(ui, more, font));
  if (line.icon) {
    paint_icon(ui.painter(), at + Vec2{7, 0}, line.icon, 13, colour);
    at.x += 18;
  } else if (line.emoji) {
    Image{.uri = *line.emoji}.paint(ui, Rect::from_size(at - Vec2{0, EMOJI / 2}, {EMOJI, EMOJI}));
    at.x += EMOJI + 4;
  }
  const Rect text = paint_line(ui, at, line.text, font, colour, right - at.x);
  // Placed after the text's painted end, not at the right limit, so the count stays next to a
  // short text.
  if (!more.empty()) paint_line(ui, {text.max.x + TO_MORE, at.y}, more, font, colour);
}

}
