/*
 * Tests both settings through what they really read: an environment variable and a kdeglobals file
 * in a temporary configuration folder. Both tests change state of the whole process, so they put
 * the environment back at the end.
 */
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include <doctest/doctest.h>

#include "drawcore/text_mode.h"
#include "style/desktop_settings.h"
#include "toolkit/context.h"

TEST_CASE("text antialiasing: only the exact words in the environment count") {
  using enum drawcore::TextAntialiasing;
  struct {
    const char* forced;
    drawcore::TextAntialiasing mode;
  } cases[]{{"rgb", LcdRgb}, {"bgr", LcdBgr}, {"gray", Grayscale}};
  for (const auto& [forced, mode] : cases) {
    setenv("TALVERNO_TEXT_AA", forced, 1);
    style::apply_text_antialiasing();
    CHECK(drawcore::text_antialiasing == mode);
  }
  // In capitals the word must have no effect. The test compares with the result for an unset
  // variable, because the desktop's own setting differs between machines.
  setenv("TALVERNO_TEXT_AA", "RGB", 1);
  style::apply_text_antialiasing();
  const auto of_desktop = drawcore::text_antialiasing;
  unsetenv("TALVERNO_TEXT_AA");
  style::apply_text_antialiasing();
  CHECK(drawcore::text_antialiasing == of_desktop);
  drawcore::text_antialiasing = Grayscale;
}

TEST_CASE("wheel speed: by the lines that the desktop scrolls") {
  const auto folder = std::filesystem::temp_directory_path() / "wheel-speed-test";
  std::filesystem::create_directories(folder);
  const char* before = std::getenv("XDG_CONFIG_HOME");
  // Copied, because the pointer from getenv may become invalid once setenv changes the variable.
  const std::string kept = before ? before : "";
  setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
  // 250 lines are cut to 100, hence 10,000 / 3. A value that is no number, or one in another group
  // than [KDE], gives the default of 100.
  struct {
    const char* line;
    float speed;
  } cases[]{{"WheelScrollLines=3", 100},
            {"WheelScrollLines=1", 100.f / 3},
            {"WheelScrollLines=250", 10'000.f / 3},
            {"WheelScrollLines=many", 100},
            {"[Other]\nWheelScrollLines=9", 100}};
  for (const auto& [line, speed] : cases) {
    // The temporary stream closes at the end of the statement, so the file is complete before it
    // is read.
    std::ofstream(folder / "kdeglobals") << "[KDE]\n" << line << '\n';
    toolkit::Context ctx;
    style::apply_wheel_scroll_speed(ctx);
    CHECK(ctx.line_speed() == doctest::Approx(speed));
  }
  before ? setenv("XDG_CONFIG_HOME", kept.c_str(), 1) : unsetenv("XDG_CONFIG_HOME");
  std::filesystem::remove_all(folder);
}
