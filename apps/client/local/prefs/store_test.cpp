/*
 * Checks the way of preferences from file to use: merging saves from two clients, reading records
 * key by key, and correcting ranges when they are applied. The first case works on a real file in
 * the temporary folder, the second on JSON in memory, and the third on the program-wide copy
 * behind applied.
 */
#include <doctest/doctest.h>
#include <unistd.h>

#include "base/files.h"
#include "base/json/parse.h"
#include "local/prefs/appearance.h"
#include "local/prefs/applied.h"
#include "local/prefs/chat.h"
#include "local/prefs/store.h"

namespace prefs {

TEST_CASE("preferences: two clients on one file keep each other's changes") {
  // The process id keeps test runs at the same time off each other's file.
  const files::Path path = std::filesystem::temp_directory_path() / ("talverno-prefs-test-" + std::to_string(getpid()));
  files::replace(path, R"({"zoom":1.0,"hour24":false,"from the future":[1]})");
  const auto state = [](double zoom, bool hour24) {
    return json::object({{"zoom", zoom}, {"hour24", hour24}, {"sync_theme", true}});
  };
  File first(path), second(path);
  first.remember(state(1, false));
  second.remember(state(1, false));

  second.save(state(1, true));
  // The first client still believes hour24 is false and passes false, but that equals what it
  // remembered, so the second client's true survives. Only zoom, from 1 to 1.5, counts as its
  // change.
  first.save(state(1.5, false));
  CHECK(files::read(path) ==
        "{\n  \"from the future\": [\n    1\n  ],\n  \"hour24\": true,\n  \"sync_theme\": true,\n  \"zoom\": 1.5\n}");
  first.save(state(1.5, true));  // later saves compare with what was written
  second.save(state(2, true));
  CHECK(first.read()["zoom"].number() == 2);

  files::replace(path, "[1.5, false, true]");
  CHECK(first.read() == json::object({{"zoom", 1.5}, {"reduced_motion", false}, {"hour24", true}}));

  files::replace(path, "not JSON");
  // Nothing can be kept from this text, so hour24 and sync_theme are written although they equal
  // what the client knows.
  first.save(state(1, true));
  CHECK(first.read() == state(1, true));
  // Without a path, save returns before it touches a file.
  File().save(state(1, true));
  files::remove_tree(path);
}

TEST_CASE("preferences: a value of the wrong kind costs only itself") {
  Appearance appearance;
  // Each bad value leaves its default: "yes" is no boolean, and -1 doesn't fit an unsigned number,
  // so toast_seconds stays 5. The unknown x is passed over.
  read_each(
      *json::parse(R"({"zoom":1.100000023841858,"hour24":"yes","toast_seconds":-1,"theme_color":"ember","x":{}})"),
      appearance);
  CHECK(appearance.zoom == 1.1f);
  CHECK_FALSE(appearance.hour24);
  CHECK(appearance.toast_seconds == 5);
  CHECK(appearance.theme_color == "ember");

  json::Writer writer;
  write(writer, appearance);
  // This long number is the float 1.1f widened to a double, so writing it back gives the same
  // value as was read.
  CHECK(json::parse(writer.take())->operator[]("zoom").number() == 1.100000023841858);
}

TEST_CASE("preferences: what is applied keeps within its range") {
  // reduced_motion is true, yet reduces_motion gives false: with the sync on, the desktop's answer
  // counts, and that is false by default.
  Appearance appearance{
      .saturation = -0.2f, .saturation_custom = true, .reduced_motion = true, .reduced_motion_sync = true};
  appearance.ui_density = Density(7);
  set_applied({appearance, {.chat_font_size = 30, .group_spacing = -5}});
  CHECK(applied().chat.chat_font_size == 24);
  CHECK(applied().chat.group_spacing == 0);
  CHECK(applied().appearance.saturation == 0);
  CHECK(applied().appearance.ui_density == Density::Spacious);
  CHECK_FALSE(applied().reduces_motion());
  CHECK_FALSE(applied().hides_invites());
  // Puts the defaults back, because the copy is shared with other tests in the program.
  set_applied({});
}

}
