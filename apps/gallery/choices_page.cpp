#include <array>

#include "pages.h"
#include "style/palette.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/tabs.h"

namespace gallery {

using namespace ui;

namespace {

constexpr Choice<int> SLOWMODE[] = {
    {0, "Off"}, {5, "5 seconds"}, {10, "10 seconds"}, {60, "1 minute"}, {3600, "1 hour"}};
constexpr Choice<int> CHANNELS[] = {{1, "general", icons::TEXT_CHANNEL, "Text channels"},
                                    {2, "night-watch", icons::TEXT_CHANNEL, "Text channels"},
                                    {3, "Lounge", icons::VOICE_CHANNEL, "Voice"}};
constexpr Choice<int> SORTS[] = {{0, "Recently active"}, {1, "Date posted"}, {2, "Most replies"}};
constexpr Choice<int> TABS[] = {{0, "Online"}, {1, "All"}, {2, "Pending"}, {3, "Blocked"}};
constexpr std::array<uint32_t, 6> BITRATES{8, 32, 64, 96, 128, 384};
constexpr std::array<uint32_t, 5> LIMITS{0, 2, 5, 10, 99};

std::string kilobits(uint32_t value) {
  return std::to_string(value) + "kbps";
}

void draw_lists(Ui& ui) {
  static int slowmode = 5, channel = 3, nothing = -1, sort = 0, tab = 1;
  page_title(ui, "Select boxes");
  select_box(ui, Id::of("slowmode"), slowmode, SLOWMODE);
  select_box(ui, Id::of("channel"), channel, CHANNELS);
  select_box(ui, Id::of("nothing"), nothing, CHANNELS, {.placeholder = "Select a channel"});
  select_box(ui, Id::of("disabled"), slowmode, SLOWMODE, {.enabled = false});
  select_box(ui, Id::of("small"), sort, SORTS, {.width = 190, .button_height = 32, .text_size = 13});
  ui.space(12);
  select_row(ui, Id::of("row"), "Slowmode", slowmode, SLOWMODE, "How long members wait between messages.");
  page_title(ui, "Tabs, chips, radio buttons");
  tabs(ui, tab, TABS);
  tabs(ui, tab, TABS, pill_tabs());
  chips(ui, sort, SORTS);
  radio_rows(ui, sort, SORTS);
  radio_cards(ui, sort, SORTS);
  ui.row([](Ui& ui) {
    static uint32_t picked = 0x1ABC9C;
    for (const uint32_t rgb : {0x1ABC9C, 0x9B59B6, 0xF1C40F})
      if (colour_swatch(ui, rgb, {32, 32}, picked == rgb).clicked()) picked = rgb;
  });
}

void draw_sliders(Ui& ui) {
  static uint32_t bitrate = 64, limit = 10;
  page_title(ui, "Stepped sliders");
  stepped_slider(ui, "Bitrate", bitrate, BITRATES, kilobits);
  stepped_slider(
      ui, "User limit", limit, LIMITS, [](uint32_t value) { return value ? std::to_string(value) + " users" : "∞"; },
      true);
  ui.space(24);
  page_title(ui, "Sidebar rows");
  ui.scope([](Ui& ui) {
    ui.spacing().y = 0;
    ui.set_max_width(240);
    nav_row(ui, icons::SETTINGS, "Overview", true);
    nav_row(ui, icons::SHIELD, "Safety Setup", false);
    nav_row(ui, icons::PEOPLE, "Members", false);
    nav_row(ui, "", "Without an icon", false);
    nav_row(ui, icons::DELETE, "Delete Server", false, true);
  });
}

}

void draw_choices(Ui& ui) {
  constexpr float COLUMN = 480, GAP = 48;
  ui.spacing() = {8, 8};
  const Vec2 start = ui.cursor();
  const auto column = [&](float x, Body body) {
    return ui.child({.rect = Rect::from_size(start + Vec2{x, 0}, {COLUMN, 1e6f}), .layout = Layout::column()}, body)
        .rect;
  };
  ui.allocate_rect(column(0, draw_lists).united(column(COLUMN + GAP, draw_sliders)));
}

}
