#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/json/table.h"
#include "base/lives.h"

namespace prefs {

enum class RoleColours : uint8_t { Names, Dots, None };
enum class Density : uint8_t { Compact, Default, Spacious };

inline constexpr float ZOOM_STEPS[] = {0.5f, 0.67f, 0.75f, 0.8f, 0.9f, 1, 1.1f, 1.25f, 1.5f, 1.75f, 2};

struct Appearance {
  float zoom = 1;             // 0.5 to 2
  float sidebar_width = 375;  // server rail and channel list together
  Density ui_density = Density::Default;
  std::optional<bool> windows_title_bar;  // the system's own frame; none: never chosen
  std::string frame_checked;              // the graphics card on which the client's own frame was tried
  std::optional<std::string> locale;      // the account's language in the last run, until the service reports it again
  bool hour24 = false;
  uint32_t toast_seconds = 5;

  std::optional<std::string> theme_color;  // none: never chosen
  std::string theme_dark;                  // the dark theme last picked, for following the desktop
  bool theme_follow_device = false;
  bool sync_theme = true;  // to the account

  float saturation = 1;
  bool saturation_custom = false;  // also for role colours
  bool high_contrast = false;
  bool contrast_sync = false;

  bool reduced_motion = false;
  bool reduced_motion_sync = false;  // follows the desktop instead
  bool open_animations = true;
  bool switch_icons = false;
  RoleColours role_colors = RoleColours::Names;
  bool name_styles = true;
  bool profile_themes = true;

  static constexpr auto lives = base::Lives::Program;
  static const json::Table table;
};

}
