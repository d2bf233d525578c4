/*
 * Reads the preferences file into a JSON object and merges changes back into it. A File keeps in
 * known_ what this client last loaded or saved; save compares the new state with that, not with
 * the file, to find out what this client changed. Call remember after reading, or the first save
 * counts values as changed that aren't.
 */
#include "local/prefs/store.h"

#include <algorithm>

#include "base/files.h"
#include "base/json/salvage.h"
#include "base/text/strings.h"

namespace prefs {
namespace {

// A file may also be a list of values in this order.
constexpr std::string_view KEYS =
    "zoom reduced_motion hour24 sidebar_width animate_stickers theme_color spellcheck self_mute self_deaf "
    "share_talverno skin_tone minimize_to_tray windows_title_bar frame_checked desktop_notifications unread_badge "
    "sound_message sound_current_channel sound_ring sounds_off muted_cues theme_follow_device theme_dark sync_theme "
    "send_button streamer_mode streamer_hide_personal streamer_hide_invites streamer_no_sounds "
    "streamer_no_notifications chat_font_size group_spacing underline_links saturation role_colors switch_icons "
    "reduced_motion_sync name_styles open_animations typing_animation typing_color_mode typing_color_anim "
    "typing_color_a typing_color_b compact_chat compact_avatars profile_themes saturation_custom high_contrast "
    "contrast_sync tts_rate image_descriptions legacy_chat_input debug_logging ui_density toast_seconds experiments "
    "trusted_domains forum_views forum_setup_hidden";

}

json::Value File::read() const {
  const auto text = files::read(path_);
  json::Value file = json::salvage(text.value_or(""));
  if (file.kind() == json::Kind::Object) return file;
  json::Value named = json::object({});
  const auto keys = text::split(KEYS, ' ');
  // Values are paired with keys by position: [1.5, false, true] sets zoom, reduced_motion and
  // hour24. The shorter length ends the loop, so surplus values are dropped. New keys must go at
  // the end of KEYS, or older lists would shift.
  for (size_t i = 0; i < std::min(file.items().size(), keys.size()); ++i)
    named.set(std::string(keys[i]), file.items()[i]);
  return named;
}

void File::save(json::Value now) {
  if (path_.empty()) return;
  // The file is read again here to pick up what another client wrote since.
  json::Value merged = read();
  for (const auto& [key, value] : now.members()) {
    // A key that is absent from the file is written even when unchanged, which fills a new or
    // unreadable file completely.
    if (known_[key] != value || !merged.has(key)) merged.set(key, value);
  }
  files::keep(path_, json::to_pretty_text(merged));
  known_ = std::move(now);
}

// Goes through File::read, so the list form works here too, with this preference in thirteenth
// place.
bool wants_system_title_bar(const std::filesystem::path& file) {
  return File(file).read()["windows_title_bar"].boolean();
}

}
