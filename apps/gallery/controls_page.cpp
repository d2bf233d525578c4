#include "pages.h"
#include "style/palette.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/text_fields.h"

namespace gallery {

using namespace ui;

namespace {

constexpr std::pair<ButtonKind, const char*> KINDS[] = {{ButtonKind::Primary, "Save Changes"},
                                                        {ButtonKind::Neutral, "Browse"},
                                                        {ButtonKind::Danger, "Delete Server"},
                                                        {ButtonKind::Confirm, "Enable"}};

void draw_buttons(Ui& ui) {
  page_title(ui, "Buttons");
  ui.row([](Ui& ui) {
    for (const auto& [kind, text] : KINDS) button(ui, text, {.kind = kind});
  });
  ui.row([](Ui& ui) {
    for (const auto& [kind, text] : KINDS) button(ui, text, {.kind = kind, .enabled = false});
  });
  ui.row([](Ui& ui) {
    button(ui, "Add Friend", {.icon = icons::ADD_FRIEND});
    button(ui, "Saving", {.busy = true});
    button(ui, "Join Call", {.min_size = {96, 38}});
    text_link(ui, "Learn more");
    text_link(ui, "Cancel", palette::current().text_normal);
  });
  ui.row([](Ui& ui) {
    for (const char* icon : {icons::SETTINGS, icons::PIN, icons::SEARCH, icons::INBOX, icons::MORE, icons::CLOSE})
      icon_button(ui, icon, {.size = {32, 32}, .glyph = 20, .tooltip = "Settings"});
    icon_button(ui, icons::PEOPLE, {.size = {32, 32}, .glyph = 20, .active = true});
    icon_button(ui, icons::DELETE, {.size = {32, 32}, .glyph = 20, .enabled = false});
    icon_button(ui, icons::CLOSE);
    icon_button(ui, icons::EDIT, {.size = {24, 24}, .glyph = 12});
    back_button(ui);
  });
}

void draw_checks(Ui& ui) {
  static bool on = true, off = false;
  page_title(ui, "Switches and check boxes");
  ui.row([](Ui& ui) {
    ui.spacing().x = 16;
    toggle_switch(ui, on);
    toggle_switch(ui, off);
    check_box(ui, on, "Checked");
    check_box(ui, off, "Not checked");
    bool fixed = true;
    check_box(ui, fixed, "Disabled", false);
  });
  ui.space(12);
  toggle_row(ui, "Compact messages", on, "Fits more messages on the screen at a time.");
  toggle_row(ui, "Show link previews", off);
  toggle_row(ui, "Needs another setting first", off, "Turn on the one above to change this.", false);
}

void draw_fields(Ui& ui) {
  static std::string name = "Night Owls", empty, broken = "no spaces here", about = "We meet at ten.\nBring tea.";
  page_title(ui, "Text fields");
  text_field(ui, {.text = name, .id = Id::of("name"), .label = "SERVER NAME", .limit = 100, .required = true});
  text_field(
      ui,
      {.text = empty, .id = Id::of("empty"), .label = "TOPIC", .hint = "Let everyone know how to use this channel"});
  text_field(ui,
             {.text = broken, .id = Id::of("broken"), .label = "VANITY ADDRESS", .error = "This address is taken."});
  text_field(ui, {.text = about, .id = Id::of("about"), .label = "ABOUT", .rows = 3});
  copy_field(ui, "INVITE LINK", "https://example.org/night-owls");
}

void draw_notices(Ui& ui) {
  page_title(ui, "Notices");
  note_box(ui, "Members will see this on the server's profile.");
  ui.space(12);
  const base::Error error{"the service did not answer"};
  bool again = false;
  not_loaded(ui, nullptr, nullptr);
  ui.space(12);
  not_loaded(ui, &error, &again);
  separator(ui, 14);
  ui.row([](Ui& ui) {
    const Rect room = ui.allocate({420, 44}).rect;
    const Vec2 left{room.min.x + 20, room.center().y};
    paint_sparkle(ui.painter(), left, 12, palette::AMBER);
    paint_gradient_rect(ui, Rect::from_size(left + Vec2{70, -16}, {100, 32}), 8, {201, 121, 242, 255},
                        {245, 144, 190, 255});
    for (int i = 0; i < 4; ++i) {
      paint_seal_badge(ui, left + Vec2{200 + 24 * float(i), 0}, Seal(i));
      paint_window_glyph(ui.painter(), left + Vec2{310 + 24 * float(i), 0}, WindowGlyph(i),
                         palette::current().interactive_normal);
    }
  });
}

}

void draw_controls(Ui& ui) {
  constexpr float COLUMN = 560, GAP = 48;
  ui.spacing() = {8, 8};
  const Vec2 start = ui.cursor();
  const auto column = [&](float x, Body body) {
    return ui.child({.rect = Rect::from_size(start + Vec2{x, 0}, {COLUMN, 1e6f}), .layout = Layout::column()}, body)
        .rect;
  };
  const Rect left = column(0, [](Ui& ui) {
    draw_buttons(ui);
    ui.space(24);
    draw_checks(ui);
    ui.space(24);
    draw_notices(ui);
  });
  const Rect right = column(COLUMN + GAP, draw_fields);
  ui.allocate_rect(left.united(right));
}

}
