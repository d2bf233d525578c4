#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

#include "app/file_choice.h"
#include "app/wishes/settings.h"
#include "base/files.h"
#include "base/json/parse.h"
#include "discord/testing/audit.h"
#include "discord/testing/furniture.h"
#include "local/data_folders.h"
#include "testing/clicks.h"
#include "testing/signed_in.h"

namespace testing {

// Opens the settings of the server KITCHEN for its owner, ana.
struct ServerSettingsTab {
  ServerSettingsTab() = default;  // for a test that arranges its scene before it opens the tab
  explicit ServerSettingsTab(const char* key) { open(key); }

  void open(const char* key) {
    ana.app.later(app::wishes::OpenServerSettings{discord::testing::KITCHEN, key});
    server.settle();
  }

  // The files that the next file dialog returns.
  void offer_files(std::initializer_list<std::pair<const char*, std::string_view>> names_and_contents) {
    app::Paths& paths = ana.app.state<app::PresetFileChoice>().files = {};
    for (const auto& [name, contents] : names_and_contents)
      files::replace(paths.emplace_back(data_folders::cache() / name), contents);
  }

  // Replaces the text in the focused field.
  void retype(std::string_view text) {
    ana.key(toolkit::Key::A, {.ctrl = true});
    ana.type(text);
  }

  // A closed dialog is still painted while it fades, so this waits first.
  bool still_shows(std::string_view text) {
    server.settle();
    ana.screen.advance(1);
    return ana.shows(text);
  }

  std::optional<toolkit::Rect> place_of(std::string_view label) { return testing::place_of(ana, label); }
  void reach(std::string_view label) { scroll_to(ana, label); }
  void pick(std::string_view label) { click_last(ana, label); }  // in a dialog or an open list
  void click(std::string_view label) { scroll_and_click(ana, label); }

  json::Value last_body(std::string_view method, std::string_view path) {
    json::Value body;
    for (const auto& seen : server.seen(path))
      if (seen.method == method && seen.path == path) body = json::parse(seen.body).value();
    return body;
  }

  json::Value& kitchen() { return server.guild(discord::testing::KITCHEN).record; }

  std::vector<json::Value>& kept(std::string_view collection) {
    return server.guild(discord::testing::KITCHEN).collections[collection];
  }
  std::optional<uint64_t> last_audit_action() {
    return kept(discord::testing::AUDIT_LOG).back()["action_type"].integer();
  }

  Server server;
  SignedIn ana{server, "ana"};
};

}
