/*
 * Checks how the host loads plug-ins, walks their hooks and saves its state. The first two cases
 * hand load_plugins an empty path and their own list of small plug-ins, so they need no file. The
 * last two write a file, load the real registry from it and look plug-ins up with
 * settings_if_enabled.
 */
#include <cstdlib>
#include <stdexcept>

#include <doctest/doctest.h>

#include "base/files.h"
#include "discord/model/outgoing_message.h"
#include "plindor/host.h"
#include "plindor/plugins/catalogue.h"

using namespace plindor;

namespace {

// HOME must be set, to a directory whose plindor.json may be overwritten. Both callers share that
// path, so each starts by replacing what is there.
std::filesystem::path file_with(std::string_view text) {
  const auto path = std::filesystem::path(getenv("HOME")) / "plindor.json";
  REQUIRE(files::replace(path, text));
  return path;
}

template <char MARK, bool AGREES> bool mark(const PluginContext&, OutgoingMessage& message) {
  message.content += MARK;
  return AGREES;
}

constexpr Plugin MARKS{.info = {.id = "Marks", .enabled_by_default = true}, .before_send = mark<'a', true>};
constexpr Plugin VETOES{.info = {.id = "Vetoes", .enabled_by_default = true}, .before_send = mark<'b', false>};
constexpr Plugin THROWS{
    .info = {.id = "Throws", .enabled_by_default = true},
    .before_send = [](const PluginContext&, OutgoingMessage&) -> bool { throw std::runtime_error("broken"); }};

}

TEST_CASE("plug-ins: a veto ends the walk and keeps the changes before it") {
  // MARKS also stands behind the veto: if the walk went on, the text would be "aba".
  const Plugin* plugins[] = {&MARKS, &VETOES, &MARKS};
  PluginHost host = load_plugins({}, plugins);
  OutgoingMessage message;
  CHECK(!run_before_send_hooks(host, message));
  CHECK(message.content == "ab");
}

TEST_CASE("plug-ins: one that throws is switched off, the others go on, and enabling it clears the notice") {
  // THROWS comes first, so the "a" can only appear if the walk gets past the exception.
  const Plugin* plugins[] = {&THROWS, &MARKS};
  PluginHost host = load_plugins({}, plugins);
  OutgoingMessage message;
  CHECK(run_before_send_hooks(host, message));
  CHECK(message.content == "a");
  CHECK(host.entries[0].has_crashed);
  CHECK(!settings_if_enabled(host, THROWS));

  set_plugin_enabled(host, 0, true);
  CHECK(!host.entries[0].has_crashed);
}

TEST_CASE("plug-ins: switches, settings and the theme survive a restart") {
  const auto path = file_with("");
  PluginHost host = load_plugins(path, registry());
  // Index 9 is ANONYMISE_FILE_NAMES in registry(). This line and the next change the host in
  // memory; set_plugin_enabled comes after them because it writes the file.
  host.entries[9].settings.set("randomisedLength", 12.0);
  host.theme = {"/a/theme.css", ":root {}", "onyx"};
  set_plugin_enabled(host, 9, true);
  CHECK(files::read(path)->contains("\"randomisedLength\": 12.0"));

  const PluginHost again = load_plugins(path, registry());
  const PluginSettings* settings = settings_if_enabled(again, plugins::ANONYMISE_FILE_NAMES);
  REQUIRE(settings);
  CHECK(settings->get_text("randomisedLength") == "12");
  CHECK(settings->get_text("method") == "random");
  CHECK(again.theme == host.theme);
}

TEST_CASE("plug-ins: a wrong value in the file costs only itself") {
  // Unindent and ClearURLs aren't objects and logEdits is null, so these fall back to their
  // defaults, while their neighbours ignoreBots and base still count.
  const PluginHost host = load_plugins(file_with(R"({"other": [1], "plugins": {
      "Gone": {"enabled": true}, "Unindent": [true], "ClearURLs": 7,
      "MessageLogger": {"settings": {"logEdits": null, "ignoreBots": true}}},
      "theme": {"quick_css": null, "base": "ash"}})"),
                                       registry());
  CHECK(settings_if_enabled(host, plugins::UNINDENT));
  CHECK(settings_if_enabled(host, plugins::CLEAR_URLS));
  const PluginSettings* logger = settings_if_enabled(host, plugins::MESSAGE_LOGGER);
  REQUIRE(logger);
  CHECK(logger->is_on("logEdits"));
  CHECK(logger->is_on("ignoreBots"));
  CHECK(host.theme.base == "ash");
}
