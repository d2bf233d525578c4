#include <doctest/doctest.h>

#include "testing/client.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/setting_rows.h"
#include "ui/widgets/spoken_marks.h"
#include "ui/widgets/tabs.h"
#include "ui/widgets/text_fields.h"

namespace ui {

namespace {

constexpr Choice<int> SLOWMODE[] = {{0, "Off"}, {5, "5 seconds"}, {10, "10 seconds"}};

void in_panel(testing::Screen& screen, Body body) {
  screen.frame([&](Context& ctx) { CentralPanel{}.show(ctx, body); });
}

}

TEST_CASE("a switch in a setting row flips once per click") {
  testing::Client client;
  auto& screen = client.screen;
  bool on = false;
  int flips = 0;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) { flips += toggle_row(ui, "Compact messages", on); });
  };
  screen.frame(draw);
  const WidgetNode* knob = screen.find("Compact messages");
  REQUIRE(knob);
  CHECK(knob->rect.size() == Vec2{40, 24});
  screen.click("Compact messages", draw);
  CHECK(on);
  CHECK(flips == 1);
}

TEST_CASE("a caption that is too long stays inside its control") {
  constexpr std::string_view LONGER = "Synchronisieren", FAR_TOO_LONG = "Benachrichtigungseinstellungen speichern",
                             SENTENCE = "Die Gruppe verlassen, ohne die anderen Mitglieder zu benachrichtigen";
  constexpr Rect PLACE{{100, 300}, {220, 336}};
  testing::Client client;
  bool on = false;
  const auto only_text = [&](Body body) {
    in_panel(client.screen, body);
    REQUIRE(client.screen.texts().size() == 1);
    return client.screen.texts().front();
  };

  const auto smaller = only_text([&](Ui& ui) { button_at(ui, PLACE, Id::of("button"), LONGER); });
  CHECK(smaller.text == LONGER);
  CHECK(PLACE.contains(smaller.rect));

  const auto cut = only_text([&](Ui& ui) { button_at(ui, PLACE, Id::of("button"), FAR_TOO_LONG); });
  CHECK(cut.text.ends_with("…"));
  CHECK(PLACE.contains(cut.rect));

  const auto wrapped = only_text([&](Ui& ui) {
    ui.column([&](Ui& ui) {
      ui.set_width(300);
      check_box(ui, on, SENTENCE);
    });
  });
  CHECK(wrapped.text == SENTENCE);
  CHECK(wrapped.rect.width() < 300);
}

TEST_CASE("tabs that don't fit are set smaller together, and only then cut") {
  constexpr Choice<int> TABS[] = {{0, "Synchronisieren"}, {1, "Benachrichtigungen"}};
  testing::Client client;
  const auto texts_within = [&](float width) {
    int chosen = 0;
    in_panel(client.screen, [&](Ui& ui) {
      ui.sized({width, 40}, Layout::row(), [&](Ui& ui) { tabs(ui, chosen, TABS, pill_tabs()); });
    });
    REQUIRE(client.screen.texts().size() == std::size(TABS));
    return client.screen.texts();
  };
  const auto whole = texts_within(400), smaller = texts_within(302), cut = texts_within(150);
  for (size_t i = 0; i < std::size(TABS); ++i) {
    CHECK(smaller[i].text == whole[i].text);
    CHECK(smaller[i].rect.width() < whole[i].rect.width());
  }
  CHECK(cut.back().text.ends_with("…"));
}

TEST_CASE("a select box opens at its choice, takes another and closes") {
  testing::Client client;
  auto& screen = client.screen;
  int seconds = 5;
  int chosen = 0;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) { chosen += select_box(ui, Id::of("slowmode"), seconds, SLOWMODE); });
  };
  screen.click("5 seconds", draw);
  CHECK(screen.ctx().any_popup_open());
  screen.click("10 seconds", draw);
  CHECK(seconds == 10);
  CHECK(chosen == 1);
  CHECK_FALSE(screen.ctx().any_popup_open());

  screen.click("10 seconds", draw);
  screen.key(Key::Escape);
  screen.frames(2, draw);
  CHECK_FALSE(screen.ctx().any_popup_open());
  CHECK(seconds == 10);

  screen.click("10 seconds", draw);
  for (const Key key : {Key::ArrowUp, Key::Enter}) {
    screen.key(key);
    screen.frames(2, draw);
  }
  CHECK(seconds == 5);  // the one before the current choice
  screen.key(Key::Enter);
  screen.frames(2, draw);
  CHECK(screen.ctx().any_popup_open());  // the box has the keyboard again
  for (const Key key : {Key::End, Key::Enter}) {
    screen.key(key);
    screen.frames(2, draw);
  }
  CHECK(seconds == 10);

  screen.click("10 seconds", draw);
  screen.key(Key::Enter);
  screen.frames(2, draw);
  CHECK_FALSE(screen.ctx().any_popup_open());
  CHECK(seconds == 10);
}

TEST_CASE("Enter in a field submits it, but not while an input method is at work") {
  testing::Client client;
  auto& screen = client.screen;
  std::string name = "Owls";
  int submitted = 0;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      submitted +=
          text_field(ui, {.text = name, .id = Id::of("name"), .label = only_heard("Name"), .takes_focus = true})
              .submitted;
    });
  };
  screen.frames(2, draw);
  CHECK(screen.ctx().has_focus(Id::of("name")));
  screen.event(toolkit::event::ImePreedit{"か"});
  screen.key(Key::Enter);
  screen.frame(draw);
  CHECK(submitted == 0);
  screen.event(toolkit::event::ImePreedit{""});
  screen.frame(draw);
  screen.key(Key::Enter);
  screen.frames(3, draw);
  CHECK(submitted == 1);
}

TEST_CASE("a line is cut at whole emoji, without a space before the dots") {
  testing::Client client;
  auto& screen = client.screen;
  const FontSpec font{14};
  in_panel(screen, [&](Ui& ui) {
    const float emoji = 14 * 1.15f + 2;
    CHECK(text_width(ui, "👩‍👩‍👧", font) == doctest::Approx(emoji));
    CHECK(text_width(ui, "", font) == 0);
    CHECK(text_width(ui, "a・b", font) == doctest::Approx(text_width(ui, "a · b", font)));

    const float dots = ui.ctx().glyph_width(font, U'…');
    CHECK(cut_to_width(ui, "🙂🙂🙂", font, 2 * emoji + dots) == "🙂🙂…");
    CHECK(cut_to_width(ui, "🙂🙂🙂", font, 3 * emoji - 0.4f) == "🙂🙂🙂");
    CHECK(cut_to_width(ui, "ab cdefgh", font, text_width(ui, "ab ", font) + dots + 1) == "ab…");
    CHECK(cut_to_width(ui, "abc", font, 1) == "…");
  });
}

TEST_CASE("pictures of people: moving only when asked, letters without an address") {
  User user{.id = {42}, .username = "anna", .avatar = "a_1234"};
  CHECK(user_avatar_url(user, 64, false).contains("/avatars/42/a_1234.png?size=64"));
  CHECK_FALSE(user_avatar_url(user, 64, true).contains("a_1234.png?size=64#"));
  CHECK(initials("Night Owl Club of the North") == "NOCo");
  CHECK(initials("  ") == "?");

  testing::Client client;
  auto& screen = client.screen;
  in_panel(screen, [](Ui& ui) { paint_avatar(ui, Rect::from_size({}, {40, 40}), "", "ßeta"); });
  CHECK(screen.painted("SS"));
  CHECK(emoji_image_url({}, ":thumbsup:", false) == emoji_image_url({}, "👍", false));
  CHECK(emoji_image_url({}, "thinking", false) == emoji_image_url({}, "🤔", false));
  CHECK_FALSE(emoji_image_url({}, "no such emoji", false));
  CHECK(is_video_url("https://x.org/a.MP4"));
  CHECK_FALSE(is_video_url("https://x.org/a.mp4?x=1"));
  CHECK(is_video_url("https://x.org/a.mp4?x=1", "video/mp4"));
}

TEST_CASE("a colour is told as a dot that speech has a word for, and its number") {
  for (const std::string_view told : {"🔴 #D14242", "🟠 #FF8F1C", "🟤 #814300", "🟡 #EEBE1A", "🟢 #32A070",
                                      "🔵 #32839A", "🟣 #8A43FF", "🔴 #FF1C90", "⚫ #222222", "⚪ #CCCCCC"})
    CHECK(spoken_colour(uint32_t(std::stoul(std::string(told.substr(told.find('#') + 1)), nullptr, 16))) == told);
}

TEST_CASE("a right-clicked picture is the menu's until the next frame without one") {
  testing::Client client;
  auto& screen = client.screen;
  const auto draw = [&](Context& ctx) {
    CentralPanel{.frame = Frame{}}.show(ctx, [](Ui& ui) {
      remember_image_target(ui, Rect::from_size({}, {100, 100}), "https://x.org/a.png", "a.png");
    });
    take_image_target(ctx);
  };
  screen.move({50, 50});
  screen.press(PointerButton::Secondary);
  screen.release(PointerButton::Secondary);
  screen.frame(draw);
  REQUIRE(image_menu_target(screen.ctx()));
  CHECK(image_menu_target(screen.ctx())->link == "a.png");
  screen.frames(2, draw);
  CHECK_FALSE(image_menu_target(screen.ctx()));
}

}
