/*
 * Holds one copy of the preferences for the running program. set_applied replaces it whole and
 * then corrects numbers in place, and applied hands out a reference to that same copy, so a reader
 * sees new values after the next set_applied.
 */
#include "local/prefs/applied.h"

#include <algorithm>
#include <utility>

namespace prefs {
namespace {

Applied current;

void keep_in_range(Appearance& appearance) {
  // Enumerators compare by their numbers, so a stored 7 becomes Spacious, which is 2.
  appearance.ui_density = std::min(appearance.ui_density, Density::Spacious);
  appearance.saturation = std::clamp(appearance.saturation, 0.f, 1.f);
}

void keep_in_range(Chat& chat) {
  chat.chat_font_size = std::clamp(chat.chat_font_size, 12.f, 24.f);
  chat.group_spacing = std::clamp(chat.group_spacing, 0.f, 24.f);
  chat.animate_stickers = std::min(chat.animate_stickers, AnimateStickers::Never);
}

}

bool Applied::reduces_motion() const {
  return appearance.reduced_motion_sync ? desktop_reduces_motion : appearance.reduced_motion;
}

bool Applied::hides_invites() const {
  return streamer.streamer_mode && streamer.streamer_hide_invites;
}

const Applied& applied() {
  return current;
}

void set_applied(Applied preferences) {
  current = std::move(preferences);
  keep_in_range(current.appearance);
  keep_in_range(current.chat);
}

}
