/*
 * Boils three preference records and the desktop's motion setting down to one flat record of ready
 * answers. set_switches does the combining and range checks once, so switches can return a
 * reference without any work per call. Until the first set_switches, readers get the defaults of
 * Switches.
 */
#include "local/prefs/switches.h"

#include <algorithm>

namespace prefs {
namespace {

Switches current;

}

const Switches& switches() {
  return current;
}

void set_switches(const Appearance& appearance, const Chat& chat, const StreamerMode& streamer,
                  bool desktop_reduces_motion) {
  // Fields with conditions are settled here: a saturation of 0.4 counts as 1 while
  // saturation_custom is off, and invites stay visible while streamer_mode is off, whatever
  // streamer_hide_invites says. The names must follow the order of declaration in Switches, and a
  // field left out would silently take its default.
  current = {
      .reduced_motion = appearance.reduced_motion_sync ? desktop_reduces_motion : appearance.reduced_motion,
      .open_animations = appearance.open_animations,
      .chat_font_size = std::clamp(chat.chat_font_size, 12.f, 24.f),
      .group_spacing = std::clamp(chat.group_spacing, 0.f, 24.f),
      .underline_links = chat.underline_links,
      .switch_icons = appearance.switch_icons,
      .role_colors = appearance.role_colors,
      .name_styles = appearance.name_styles,
      .compact_chat = chat.compact,
      .ui_density = std::min(appearance.ui_density, Density::Spacious),
      .compact_avatars = chat.compact_avatars,
      .profile_themes = appearance.profile_themes,
      .custom_color_saturation = appearance.saturation_custom ? std::clamp(appearance.saturation, 0.f, 1.f) : 1,
      .hide_invites = streamer.streamer_mode && streamer.streamer_hide_invites,
      .image_descriptions = chat.image_descriptions,
      .legacy_chat_input = chat.legacy_chat_input,
      .hour24 = appearance.hour24,
      .spellcheck = chat.spellcheck,
      .animate_stickers = std::min(chat.animate_stickers, AnimateStickers::Never),
  };
}

}
