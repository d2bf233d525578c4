/*
 * Boils a person's activities down to one short line and paints it. activity_summary describes the
 * first activity left after distinct has dropped repeats and custom statuses, counts the others,
 * and reads the custom status from the full list. paint_presence_line then draws from left to
 * right with one running x, so the order of its steps is the order on screen.
 */
#include "ui/widgets/activity_summary.h"

#include <algorithm>
#include <vector>

#include "base/text/characters.h"
#include "discord/model/flags.h"
#include "media/emoji_images.h"
#include "media/image_addresses.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui {

namespace {

// An absent id or an empty name matches nothing, or else unrelated activities without an id would
// merge. Either match is enough: "Chess" and "Chess 2" with the same id are one application.
bool same_application(const Activity& a, const Activity& b) {
  return (a.application_id && a.application_id == b.application_id) || (!a.name.empty() && a.name == b.name);
}

// Lists each application once, however many of its windows report an activity.
std::vector<const Activity*> distinct(std::span<const Activity> activities) {
  // Points into the caller's span, so the result must not outlive it.
  std::vector<const Activity*> kept;
  for (const Activity& activity : activities) {
    if (activity.type == ActivityType::Custom || uint8_t(activity.type) == 6) continue;
    if (std::ranges::none_of(kept, [&](const Activity* earlier) { return same_application(*earlier, activity); }))
      kept.push_back(&activity);
  }
  return kept;
}

// Gives "" rather than null for no icon, since the painter reads the first character. The embedded
// flag is tested first and wins over the type.
const char* icon_of(const Activity& activity) {
  const bool is_own =
      activity.type == ActivityType::Playing && activity.name == "Conjuring" && !activity.application_id;
  if ((activity.flags & discord::model::activity_flag::EMBEDDED) || is_own) return icons::APPS;
  switch (activity.type) {
  case ActivityType::Playing:
  case ActivityType::Competing:
    return icons::PLAYING;
  case ActivityType::Streaming:
  case ActivityType::Watching:
    return icons::STREAMING;
  case ActivityType::Listening:
    return icons::LISTENING;
  default:
    return "";
  }
}

std::string text_of(const Activity& activity) {
  if (activity.type == ActivityType::Streaming && !activity.details.empty()) return activity.details;
  if (activity.type != ActivityType::Listening || activity.name != "Spotify" || activity.state.empty())
    return activity.name;
  std::string artists = activity.state;
  // Replaces only the semicolon and keeps the space: "Ann; Ben" becomes "Ann, Ben". Each pass
  // removes one match, so the loop ends.
  for (size_t at; (at = artists.find("; ")) != std::string::npos;) artists[at] = ',';
  return artists;
}

std::optional<ActivitySummary::Custom> custom_status(std::span<const Activity> activities) {
  const auto found = std::ranges::find(activities, ActivityType::Custom, &Activity::type);
  if (found == activities.end()) return {};
  ActivitySummary::Custom custom{.text = std::string(text::trim(found->state))};
  if (const auto& emoji = found->emoji; emoji && emoji->id)
    custom.emoji = media::custom_emoji_url(*emoji->id, emoji->animated, 32);
  else if (emoji && !emoji->name.empty())
    custom.emoji = emoji::image_url(emoji->name);
  // A status of nothing but spaces, with no emoji, counts as no status.
  if (custom.text.empty() && !custom.emoji) return {};
  return custom;
}

}

ActivitySummary activity_summary(std::span<const Activity> activities) {
  const std::vector<const Activity*> shown = distinct(activities);
  // The count is unsigned, so subtracting from an empty list would wrap round to a huge number.
  ActivitySummary summary{.custom = custom_status(activities), .more = shown.empty() ? 0 : shown.size() - 1};
  if (!shown.empty()) summary.activity = {icon_of(*shown.front()), text_of(*shown.front())};
  return summary;
}

// The game's name is left out if its player has written a status text.
void paint_presence_line(Ui& ui, Vec2 at, const ActivitySummary& summary, Colour colour, float width) {
  constexpr Colour MORE{67, 162, 90, 255};
  const bool has_words = summary.custom && !summary.custom->text.empty();
  float x = at.x;
  const auto write = [&](std::string_view text, const FontSpec& font, Colour shade) {
    // Every piece gets only what is left of the width, and once nothing is left it is skipped and
    // x stays put.
    if (const float room = at.x + width - x; room > 0) x = paint_line(ui, {x, at.y}, text, font, shade, room).max.x + 4;
  };
  if (summary.activity) {
    if (*summary.activity->icon) {
      paint_icon(ui.painter(), {x + 6, at.y}, summary.activity->icon, 12, palette::GREEN);
      x += 16;
    }
    if (!has_words) write(summary.activity->text, fonts::medium(12), colour);
  }
  if (summary.more > 0)
    write("+" + std::to_string(summary.more), fonts::medium(12), has_words ? palette::legible(MORE) : colour);
  if (!summary.custom) return;

  // The dot separates two parts, so a status without an activity goes without it.
  if (summary.activity) write("•", fonts::plain(12), colour);
  if (summary.custom->emoji) {
    const Rect box = Rect::from_size({x, at.y - 7}, {14, 14});
    // A picture partly outside the clip is not painted, but x moves on regardless and the text
    // keeps its place.
    if (ui.clip_rect().contains(box)) Image{.uri = *summary.custom->emoji}.paint(ui, box);
    x += 18;
  }
  write(summary.custom->text, fonts::medium(12), colour);
}

}
