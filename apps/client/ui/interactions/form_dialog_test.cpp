#include <fstream>

#include <doctest/doctest.h>
#include <unistd.h>

#include "app/file_choice.h"
#include "base/json/parse.h"
#include "testing/signed_in.h"
#include "ui/interactions/form_dialog.h"
#include "ui/interactions/interactions.h"
#include "ui/interactions/upload_field.h"

namespace ui::interactions {
namespace {

using discord::testing::GENERAL;

struct Order {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};

  Order() {
    server.settle();
    ana.type("/order");
    ana.key(Key::Enter);
    ana.key(Key::Enter);
    REQUIRE(ana.shows("Your Order"));
  }
  std::string last_message() { return std::string(server.channel(GENERAL).messages.back()["content"].text()); }
};

TEST_CASE("an upload field takes all files or none, and says what it takes") {
  const json::Value dispatch = *json::parse(R"({"channel_id": "1", "application": {"id": "2"}, "components": [
    {"type": 18, "component": {"type": 19, "min_values": 5, "max_values": 2, "file_types": [".PDF", "video", "image"]}}]})");
  UploadInput input = std::get<UploadInput>(modal_form_from(dispatch).value().fields.at(0).input);
  CHECK(upload_hint(input, 20) == "Upload 2 image, video, or .PDF files under 20 MB.");
  CHECK(add_upload_files(input, {{.name = "a.pdf"}, {.name = "b.jpg.zip"}}) ==
        "Invalid file type. File must be image, video, or .PDF.");
  CHECK(add_upload_files(input, {{.name = "Photo.JPG"}}) == "");
  CHECK(add_upload_files(input, {{.name = "a.pdf"}, {.name = "b.pdf"}}) ==
        "Too many uploads! You can upload up to 2 files.");
  CHECK(input.files.size() == 1);
}

TEST_CASE_FIXTURE(Order, "a form is submitted once it is complete, after its files") {
  ana.type("éé");
  ana.key(Key::Enter);
  CHECK(is_form_open(ana.app));
  ana.type("s");
  ana.click("Make a selection");
  for (const char* side : {"Rice", "Bread", "Salad"}) ana.click(side);
  ana.key(Key::Escape);
  REQUIRE(ana.shows("Bread, Rice"));

  const auto file = std::filesystem::temp_directory_path() / ("plate" + std::to_string(getpid()) + ".png");
  std::ofstream(file) << "a picture";
  ana.app.state<app::PresetFileChoice>().files = {file};
  ana.click("browse");
  ana.click("Submit");
  std::filesystem::remove(file);
  CHECK(last_message() == R"(Noted: order dish="éés" sides=["rice","bread"] looks=[0] )" + file.filename().string());
  CHECK_FALSE(is_form_open(ana.app));
}

TEST_CASE_FIXTURE(Order, "a second form doesn't replace the one that is being filled in") {
  ana.type("soup");
  json::Reader second(
      R"({"id": "9", "custom_id": "x", "title": "Another Order", "channel_id": "111", "application": {"id": "2"}, "components": []})");
  form_arrived(ana.app, second);
  server.settle();
  CHECK(ana.shows("soup"));
  CHECK_FALSE(ana.shows("Another Order"));
}

TEST_CASE("buttons of several messages wait side by side") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  server.settle();
  for (int menu = 0; menu < 2; ++menu) {
    ana.type("/menu");
    ana.key(Key::Enter);
    ana.key(Key::Enter);
  }
  const auto& messages = server.channel(GENERAL).messages;
  const Snowflake last = id_from(messages.back()["id"]).value(),
                  first = id_from(messages[messages.size() - 2]["id"]).value();
  server.weather = [](const auto&) { return discord::testing::Fate::LateRequest; };
  for (const Snowflake message : {first, last}) use_component(ana.app, {GENERAL, message, 2, "soup"});
  server.settle();
  CHECK(waiting(ana.app, first, "soup") == Waiting::ForThis);
  CHECK(waiting(ana.app, last, "salad") == Waiting::ForAnother);
  server.release();
  server.settle();
  CHECK(waiting(ana.app, first, "soup") == Waiting::No);
  CHECK(waiting(ana.app, last, "soup") == Waiting::No);
}

TEST_CASE("a form that comes while its user writes waits for a pause") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  server.settle();
  ana.type("one moment");
  json::Reader form(R"({"id": "9", "custom_id": "x", "title": "Survey", "channel_id": "111", "application": {"id": "2"},
    "components": [{"type": 18, "label": "Why?", "component": {"type": 4, "custom_id": "why", "style": 1}}]})");
  form_arrived(ana.app, form);
  ana.type(", please");
  CHECK_FALSE(ana.shows("Survey"));
  CHECK(ana.shows("one moment, please"));
  ana.screen.advance(3);
  CHECK(ana.shows("Survey"));
}

TEST_CASE_FIXTURE(Order, "a list that was opened by the pointer is walked through by the arrows") {
  ana.click("Make a selection");
  for (const Key key : {Key::ArrowDown, Key::ArrowDown, Key::Enter}) ana.key(key);
  CHECK(ana.shows("Salad"));
  ana.key(Key::Escape);
  CHECK_FALSE(ana.shows("Make a selection"));
}

TEST_CASE_FIXTURE(Order, "a form with a question that we can't show says so, and can't be sent") {
  ana.key(Key::Escape);
  json::Reader form(R"({"id": "9", "custom_id": "x", "title": "Survey", "channel_id": "111", "application": {"id": "2"},
    "components": [{"type": 18, "label": "Why?", "component": {"type": 4, "custom_id": "why", "style": 1}},
                   {"type": 18, "label": "Which?", "component": {"type": 21, "custom_id": "which", "options": []}}]})");
  form_arrived(ana.app, form);
  CHECK(ana.shows("This form asks something that TalVerno can't show yet"));
  CHECK_FALSE(ana.shows("Submit"));
  ana.click("Okay");
  CHECK_FALSE(is_form_open(ana.app));
}

TEST_CASE_FIXTURE(Order, "a form's select is filled in by keyboard") {
  ana.type("Stew");
  for (const Key key : {Key::Tab, Key::Enter, Key::ArrowDown, Key::ArrowDown, Key::Space, Key::ArrowDown,
                        Key::ArrowDown, Key::Enter, Key::Escape})
    ana.key(key);
  CHECK(ana.shows("Salad, Rice"));
}

TEST_CASE_FIXTURE(Order, "a file dropped on a form stays when its upload fails") {
  ana.type("Stew");
  ana.screen.drop_files({{.name = "stew.png", .bytes = std::make_shared<const std::string>("a picture")}});
  ana.frame();
  server.fault("/channels/111/attachments", {.status = 400});
  ana.click("Submit");
  REQUIRE(is_form_open(ana.app));
  ana.click("Submit");
  CHECK(last_message() == R"(Noted: order dish="Stew" sides=null looks=[0] stew.png)");
}

TEST_CASE_FIXTURE(Order, "a form that is refused or never answered keeps what was typed") {
  ana.type("Stew");
  SUBCASE("refused") {
    server.fault("/interactions", {.status = 400});
    ana.key(Key::Enter);
  }
  SUBCASE("never answered") {
    server.world.tell = [](Snowflake, std::string_view, const json::Value&) {};
    ana.key(Key::Enter);
    ana.key(Key::Escape);
    CHECK(is_form_open(ana.app));
    ana.screen.advance(16);
  }
  CHECK(ana.shows("Something went wrong. Try again."));
  ana.type("s");  // the field has the keyboard again
  CHECK(ana.shows("Stews"));
  ana.key(Key::Escape);
  CHECK_FALSE(is_form_open(ana.app));
}

}
}
