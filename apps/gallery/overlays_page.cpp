#include "pages.h"
#include "style/palette.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/menu.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/sliders.h"
#include "ui/widgets/text_fields.h"
#include "ui/widgets/tooltips.h"

namespace gallery {

using namespace ui;

namespace {

// Frames as they are, without floating: all can be seen at once.
void draw_menu_rows(Ui& ui) {
  frames::menu().show(ui, [](Ui& ui) {
    static float volume = 80;
    ui.spacing() = {};
    ui.set_width(220);
    menu::row(ui, "Mark As Read");
    menu::row(ui, "Mute Channel", {.description = "Until I turn it back on", .opens = true});
    menu::row(ui, "Invite to Server", {.icon = icons::INVITE});
    menu::row(ui, "Invite", {.on = true, .opens = true});
    menu::separator(ui);
    menu::row(ui, "Show Non-Video", {.mark = menu::Mark::Check, .on = true});
    menu::row(ui, "Mute", {.mark = menu::Mark::Check});
    menu::row(ui, "Studio", {.mark = menu::Mark::Radio, .on = true});
    menu::row(ui, "Custom", {.mark = menu::Mark::Radio});
    menu::separator(ui);
    slider_row(ui, Id::of("volume"), "User Volume", volume, {.to = 200});
    menu::row(ui, "Not now", {.enabled = false});
    menu::row(ui, "Block", {.danger = true});
    menu::row(ui, "Copy User ID", {.icon = icons::COPY_ID});
  });
}

struct Demo {
  const char* name;
  modal::Dialog dialog;
};

constexpr Demo DIALOGS[] = {
    {"Strip", {.id = "strip", .title = "Kick Anna from Server", .confirm = "Kick", .kind = ButtonKind::Danger}},
    {"Row",
     {.id = "row",
      .title = "Create Channel",
      .confirm = "Create Channel",
      .foot = modal::Foot::Row,
      .subtitle = "in Text Channels"}},
    {"Halves",
     {.id = "halves",
      .title = "Leave 'Night Owls'",
      .confirm = "Leave Group",
      .kind = ButtonKind::Danger,
      .foot = modal::Foot::Halves}},
    {"One button", {.id = "one", .title = "Your message is too long.", .cancel = "Okay"}}};

void draw_openers(Ui& ui) {
  static std::optional<size_t> open;
  static std::optional<Vec2> menu_at;
  static std::optional<Rect> opener;
  static std::string reason;
  static bool quiet = false;
  for (size_t i = 0; i < std::size(DIALOGS); ++i)
    if (button(ui, DIALOGS[i].name, {.kind = ButtonKind::Neutral}).clicked()) open = i;
  if (open) {
    const auto answer = modal::show(ui.ctx(), DIALOGS[*open].dialog, [](Ui& ui) {
      description(ui, "They will be able to join again with a new invite.");
      ui.space(16);
      text_field(ui, {.text = reason, .id = Id::of("reason"), .label = "REASON", .takes_focus = true});
      check_box(ui, quiet, "Without telling the others");
    });
    if (answer != modal::Open) open.reset();
  }

  const Response menu = button(ui, "Menu", {.kind = ButtonKind::Neutral});
  if (menu.clicked()) menu_at = menu.rect.max;
  if (menu_at) {
    const std::vector<menu::Item<int>> items{
        {.label = "Mark As Read", .action = 1},
        {},
        {.label = "Mute",
         .description = "For a while",
         .children = {{.label = "For 15 Minutes", .action = 2}, {.label = "For 1 Hour", .action = 3}}},
        {.label = "Notifications",
         .children = {{.label = "All", .action = 4, .mark = menu::Mark::Radio, .on = true},
                      {.label = "None", .action = 5, .mark = menu::Mark::Radio}}},
        {},
        {.label = "Leave", .action = 6, .danger = true}};
    if (!menu::show(ui.ctx(), {.id = "menu", .at = *menu_at}, items).open) menu_at.reset();
  }

  const Response popout = button(ui, "Popout", {.kind = ButtonKind::Neutral});
  if (popout.clicked()) opener = opener ? std::nullopt : std::optional(popout.rect);
  if (opener &&
      !popout::show(
          ui.ctx(),
          {.id = "popout", .side = popout::Side::Below, .opener = opener, .width = 320, .frame = frames::popout(16)},
          [](Ui& ui) {
            page_title(ui, "Pinned messages");
            description(ui, "There is nothing here yet.");
          }))
    opener.reset();
  side_tooltip(ui, button(ui, "Tooltip at once", {.kind = ButtonKind::Neutral}), popout::Side::Right, "Night Owls");
}

}

void draw_overlays(Ui& ui) {
  const Vec2 start = ui.cursor();
  ui.spacing() = {8, 8};
  const auto column = [&](float x, float width, Body body) {
    return ui.child({.rect = Rect::from_size(start + Vec2{x, 0}, {width, 1e6f}), .layout = Layout::column()}, body)
        .rect;
  };
  const Rect menus = column(0, 240, draw_menu_rows);
  ui.allocate_rect(menus.united(column(288, 300, draw_openers)));
}

}
