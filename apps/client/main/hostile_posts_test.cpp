#include <ctime>
#include <fstream>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/files.h"
#include "discord/testing/chat_server.h"
#include "discord/testing/edits.h"
#include "imaging/encode.h"
#include "imaging/small_files.h"
#include "media/net_images/loaders.h"
#include "media/video/animation_loader.h"
#include "testing/signed_in.h"

namespace {

using json::Value;

std::string repeated(std::string_view text, int count) {
  std::string all;
  for (int i = 0; i < count; ++i) all += text;
  return all;
}

// Stickers whose single file would take minutes to draw, or fill the memory.
const std::string ELLIPSE = R"({"ty": "el", "p": {"k": [50, 50]}, "s": {"k": [90, 90]}})";
const std::string BUSY =
    fmt::format(R"({{"fr": 30, "op": 900, "layers": [{{"ty": 4, "ks": {{}}, "shapes": [{}{}]}}]}})",
                repeated(ELLIPSE + R"(,{"ty": "fl", "c": {"k": [0, 1, 0]}},)", 4000), ELLIPSE);

double seconds_worked() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) + double(now.tv_nsec) / 1e9;
}

size_t most_megabytes() {
  const std::string status = files::read("/proc/self/status").value_or("");
  return std::stoul(status.substr(status.find("VmHWM:") + 6)) >> 10;
}

}

TEST_CASE("whatever a stranger posts, no frame takes a second, and the client no 500 megabytes more") {
  const struct {
    const char* name;
    std::string file;
  } FILES[] = {
      {"passes.gif", imaging::testing::progressive_jpeg(8000, 400)},
      {"busy.gif", BUSY},
      {"endless.gif", R"({"layers": [)" + repeated("{},", 10 << 20) + "{}]}"},
      {"texts.gif", imaging::testing::with_texts(*imaging::encode_png(imaging::Picture{60, 40}), 100, 16 << 20)},
  };
  discord::testing::ChatServer host;
  testing::Server server;
  server.world.address = host.address();
  testing::SignedIn ana{server, "ana"};
  const net_images::Loaders loaders(ana.screen.ctx(), {});
  std::ofstream("/proc/self/clear_refs") << 5;  // resets the highest memory use
  const size_t before = most_megabytes();

  const auto post = [&](const Value& fields) {
    post_message(server.world, server.channel(discord::testing::GENERAL), server.person("ben"), fields);
    const double began = seconds_worked();
    server.settle();
    CHECK(seconds_worked() - began < 1);
  };
  for (const auto& [name, file] : FILES) {
    INFO(std::string(name));
    host.with_world([&](discord::testing::World& world) { world.files[name] = file; });
    const std::string address = fmt::format("{}/cdn/{}", host.address(), name);
    Value files = json::list();
    files.push(json::object({{"id", 1}, {"filename", name}, {"size", file.size()}, {"url", address}}));
    post(json::object({{"attachments", std::move(files)}}));
    // The last sticker is shown, since its texts aren't unpacked.
    CHECK(server.until([&] { return video::has_failed(address) || loaders.sizes().animations > 0; }));
  }
  for (const std::string& text : {std::string(4 << 20, 'x'), repeated("**", 1 << 20), repeated("> ", 1 << 20)})
    post(json::object({{"content", text}}));
  CHECK(most_megabytes() < before + 500);
}
