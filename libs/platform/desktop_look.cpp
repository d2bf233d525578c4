#include "platform/desktop_look.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>

#include <X11/Xlib.h>
#include <fontconfig/fontconfig.h>

#include "platform/xsettings.h"

namespace desktop_look {
namespace {

constexpr float PLAIN_DPI = 96;

// Under Wayland the desktop itself scales the window, and an X server that also runs may end before the program.
bool has_x11_window() {
  const char* const driver = std::getenv("SDL_VIDEODRIVER");
  return !driver || !std::string_view(driver).starts_with("wayland");
}

// A connection keeps the settings that it read when it was opened, so `afresh` opens another one. The last one stays
// open, since an X server restarts when its only client leaves, and the next client would wait for that.
Display* x_server(bool afresh) {
  static std::unique_ptr<Display, int (*)(Display*)> connection(nullptr, XCloseDisplay);
  if (!has_x11_window()) return nullptr;
  if (afresh || !connection) connection = {XOpenDisplay(nullptr), XCloseDisplay};
  return connection.get();
}

// A setting that the desktop has stored in the X server, such as "Xft.dpi".
std::optional<std::string> x_resource(const char* program, const char* name, bool afresh = false) {
  Display* const server = x_server(afresh);
  const char* value = server ? XGetDefault(server, program, name) : nullptr;
  return value ? std::optional<std::string>(value) : std::nullopt;
}

xsettings::Numbers x_settings(Display* server) {
  const Atom selection = XInternAtom(server, "_XSETTINGS_S0", False),
             name = XInternAtom(server, "_XSETTINGS_SETTINGS", False);
  Atom type = 0;
  int format = 0;
  unsigned long count = 0, rest = 0;
  unsigned char* property = nullptr;
  XGrabServer(server);  // its owner may end at any time, and asking a window that has gone would end this program
  constexpr long LONGEST = 1 << 16;
  if (const Window owner = XGetSelectionOwner(server, selection))
    XGetWindowProperty(server, owner, name, 0, LONGEST, False, name, &type, &format, &count, &rest, &property);
  XUngrabServer(server);
  XFlush(server);
  if (!property) return {};
  const std::unique_ptr<unsigned char, int (*)(void*)> held(property, XFree);
  return xsettings::read_numbers({reinterpret_cast<char*>(property), format == 8 ? count : 0});
}

// XFCE leaves the factor by which it scales windows out of its dots per inch. A desktop that also publishes the
// unscaled value has included the factor.
int window_factor() {
  Display* const server = x_server(false);
  xsettings::Numbers settings = server ? x_settings(server) : xsettings::Numbers();
  return settings.contains("Gdk/UnscaledDPI") ? 1 : std::max(settings["Gdk/WindowScalingFactor"], 1);
}

// How fontconfig wants text drawn by a program that has no wishes of its own.
struct FontPattern {
  FcBool antialias = FcTrue;
  int stripes = FC_RGBA_UNKNOWN;

  FontPattern() {
    const std::unique_ptr<FcPattern, void (*)(FcPattern*)> pattern(FcPatternCreate(), FcPatternDestroy);
    // Reads only fontconfig's rules. Its usual configuration would also search all fonts, which takes half a second
    // after new ones were installed.
    const std::unique_ptr<FcConfig, void (*)(FcConfig*)> rules(FcInitLoadConfig(), FcConfigDestroy);
    FcConfigSubstitute(rules.get(), pattern.get(), FcMatchPattern);
    FcConfigSubstitute(rules.get(), pattern.get(), FcMatchFont);
    FcPatternGetBool(pattern.get(), FC_ANTIALIAS, 0, &antialias);
    FcPatternGetInteger(pattern.get(), FC_RGBA, 0, &stripes);
  }
};

}

TextSmoothing text_smoothing() {
  const FontPattern pattern;
  const std::string stripes = x_resource("Xft", "rgba")
                                  .value_or(pattern.stripes == FC_RGBA_RGB   ? "rgb"
                                            : pattern.stripes == FC_RGBA_BGR ? "bgr"
                                                                             : "none");
  const std::string antialias = x_resource("Xft", "antialias").value_or(pattern.antialias ? "1" : "0");
  if (antialias == "0" || antialias == "false") return TextSmoothing::Grey;
  return stripes == "rgb"   ? TextSmoothing::SubpixelsRgb
         : stripes == "bgr" ? TextSmoothing::SubpixelsBgr
                            : TextSmoothing::Grey;
}

// Only KDE has such a setting, in a file of lines and [groups].
std::optional<int> wheel_lines() {
  const char* configured = std::getenv("XDG_CONFIG_HOME");
  const char* home = std::getenv("HOME");
  if (!configured && !home) return {};
  const std::filesystem::path folder = configured ? configured : std::filesystem::path(home) / ".config";
  std::ifstream file(folder / "kdeglobals");
  constexpr std::string_view KEY = "WheelScrollLines=";
  bool in_group = false;
  for (std::string line; std::getline(file, line);) {
    if (line.starts_with('[')) in_group = line == "[KDE]";
    if (!in_group || !line.starts_with(KEY)) continue;
    int lines = 0;
    std::from_chars(line.data() + KEY.size(), line.data() + line.size(), lines);
    if (lines > 0) return lines;
  }
  return {};
}

float scale() {
  const float dpi = std::strtof(x_resource("Xft", "dpi", true).value_or("").c_str(), nullptr);
  return std::clamp((dpi > 0 ? dpi / PLAIN_DPI : 1) * float(window_factor()), 0.5f, 8.f);
}

}
