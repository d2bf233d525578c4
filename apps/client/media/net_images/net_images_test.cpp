/*
 * Runs the picture loaders against a web server on this machine, and their caches directly with
 * made-up times. Most cases build a harness, attach loaders to its context and draw frames until
 * an address is no longer pending. A texture's key tells whether it stayed in memory or was made
 * anew, and the server's counter tells whether the network was used. The server redirects the
 * global base address while it lives, so it has to exist before a test reads that address.
 */
#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>
#include <set>
#include <thread>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "discord/api/server.h"
#include "imaging/encode.h"
#include "media/avatar_colours.h"
#include "media/host_test.h"
#include "media/net_images/bytes_cache.h"
#include "media/net_images/decoders.h"
#include "media/net_images/disk_cache.h"
#include "media/net_images/loaders.h"
#include "media/net_images/net_images.h"
#include "media/net_images/texture_cache.h"
#include "toolkit/testing.h"

using namespace net_images;
using namespace std::chrono_literals;

namespace {

constexpr std::string_view DRAWING = R"(<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"/>)";

// Answers every GET with the same picture, except that "/missing" gets a 404 and "/huge" announces a gigabyte.
// "/padded" has eight megabytes of padding behind the picture, and "/cut" breaks off the first time.
class PictureServer {
 public:
  PictureServer() { discord::server::set_base_url(host_.address); }
  ~PictureServer() { discord::server::set_base_url(discord::server::DEFAULT_ADDRESS); }

  std::atomic<int> requests = 0;

 private:
  // Runs for each request that the local host receives. The counter goes up before the path is
  // looked at, so only the very first request to a server can be cut.
  void answer(int client, std::string_view asked) {
    const bool is_cut = ++requests == 1 && asked.contains("/cut");
    const std::string picture = png_ + std::string(asked.contains("/padded") ? 8 << 20 : 0, '\0');
    const std::string answer =
        asked.contains("/drawing")
            ? fmt::format("HTTP/1.1 200 OK\r\nContent-Type: image/svg+xml\r\nContent-Length: {}\r\n\r\n{}",
                          DRAWING.size(), DRAWING)
        : asked.contains("/missing") ? "HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n"
        : asked.contains("/huge")    ? "HTTP/1.1 200 OK\r\nContent-Length: 1000000000\r\n\r\n"
                                  : fmt::format("HTTP/1.1 200 OK\r\nContent-Length: {}\r\nConnection: close\r\n\r\n{}",
                                                picture.size(), picture);
    // A cut answer lacks its last 9 bytes while Content-Length still gives the full size, so the
    // client can tell that the download is incomplete.
    media::say(client, std::string_view(answer).substr(0, answer.size() - (is_cut ? 9 : 0)));
  }

  const std::string png_ = imaging::encode_png(imaging::Picture{6, 4}).value();
  // Declared last, so that the counter and the picture exist before the first request can come,
  // and are destroyed only after the host.
  const media::LocalHost host_{[this](int client, std::string_view asked) { answer(client, asked); }};
};

// Returns each picture from the second call on, and forgets it once it was taken.
class SlowPictures : public toolkit::ImageLoader {
 public:
  toolkit::ImageLoad load(toolkit::Context&, std::string_view address, toolkit::SizeHint) override {
    // The insertion succeeds only for an address that isn't in the set: that call is the first and
    // gets Pending. The next call finds it, removes it and returns the picture, so a third call
    // would be pending again.
    if (asked_.insert(std::string(address)).second) return toolkit::Pending{};
    asked_.erase(std::string(address));
    return std::make_shared<const drawcore::RgbaImage>(128u, 128u, std::vector<drawcore::Colour>(128 * 128));
  }
  std::string_view id() const override { return "slow"; }
  void forget(std::string_view) override {}
  void forget_all() override {}
  size_t byte_size() const override { return 0; }

 private:
  std::set<std::string> asked_;
};

struct Folder {
  std::filesystem::path path;
  Folder() {
    // An array and not a pointer to a literal, because mkdtemp writes the real name over the X's.
    char name[] = "/tmp/pictures-XXXXXX";
    path = mkdtemp(name);
  }
  ~Folder() { std::filesystem::remove_all(path); }
};

// What is shown once the loaders are done.
toolkit::TextureLoad shown(toolkit::testing::Harness& harness, const std::string& address,
                           toolkit::SizeHint hint = {}) {
  toolkit::TextureLoad load;
  // Ends the wait if a load never finishes. The caller then gets Pending, and its check fails
  // instead of the test hanging.
  const auto end = std::chrono::steady_clock::now() + 60s;
  do {
    harness.frame([&](toolkit::Context& ctx) { load = ctx.load_texture(address, hint); });
    std::this_thread::sleep_for(1ms);
  } while (std::holds_alternative<toolkit::Pending>(load) && std::chrono::steady_clock::now() < end);
  return load;
}

// Empty for anything but a failure, Pending included, so an empty result alone doesn't prove that
// a texture came.
std::string failure(const toolkit::TextureLoad& load) {
  const auto* failed = std::get_if<toolkit::LoadFailed>(&load);
  return failed ? failed->text : "";
}

}

TEST_CASE("a picture comes from the network once, then from the disk") {
  PictureServer server;
  const Folder folder;
  const std::string address = discord::server::base_url() + "/icons/1.png";
  // Each round has a new harness and new loaders, so only the folder carries over. The count must
  // still be 1 after the second round: that picture came from the disk.
  for (int start = 0; start < 2; ++start) {
    toolkit::testing::Harness harness;
    const Loaders loaders(harness.ctx(), {.caches = folder.path});
    const auto load = shown(harness, address);
    REQUIRE(std::holds_alternative<toolkit::Texture>(load));
    CHECK(std::get<toolkit::Texture>(load).size == toolkit::Vec2{6, 4});
    CHECK(server.requests == 1);
  }
}

TEST_CASE("what one server gave for an address isn't shown at another") {
  const Folder folder;
  PictureServer first;
  // Read before the second server is made, since its constructor redirects the base address to
  // itself.
  const std::string first_base = discord::server::base_url();
  PictureServer second;
  const std::string second_base = discord::server::base_url();
  // Each server is visited twice with the same folder. The first visit must reach the network,
  // although the other server's file for this address may already be on the disk; the second visit
  // must not.
  for (const std::string& base : {first_base, second_base, first_base, second_base}) {
    discord::server::set_base_url(base);
    toolkit::testing::Harness harness;
    const Loaders loaders(harness.ctx(), {.caches = folder.path});
    CHECK(std::holds_alternative<toolkit::Texture>(shown(harness, "https://cdn.discordapp.com/avatars/7/a.png")));
  }
  CHECK(first.requests == 1);
  CHECK(second.requests == 1);
}

TEST_CASE("the first pictures don't wait until a full cache is pruned") {
  PictureServer server;
  const Folder folder;
  const DiskCache cache(folder.path);
  const std::string address = discord::server::base_url() + "/icons/1.png";
  // Written straight to the disk cache, so that the loaders find the picture there and needn't ask
  // the server.
  cache.write(address, imaging::encode_png(imaging::Picture{6, 4}).value());
  for (int i = 0; i < 500; ++i) {  // sparse: they take no room
    const auto old = folder.path / "img-v2" / std::to_string(i);
    std::ofstream{old};
    // Together the files claim 500 MiB, which is more than the cache keeps, as the last check
    // shows.
    std::filesystem::resize_file(old, 1 << 20);
  }
  toolkit::testing::Harness harness;
  const Loaders loaders(harness.ctx(), {.caches = folder.path});
  CHECK(std::holds_alternative<toolkit::Texture>(shown(harness, address)));
  // Still there although the picture is already on the screen: showing it didn't wait for the
  // pruning. The call below then prunes at once, so the test needn't wait for it.
  CHECK(std::filesystem::exists(folder.path / "img-v2/0"));
  cache.prune();
  CHECK_FALSE(std::filesystem::exists(folder.path / "img-v2/0"));
}

TEST_CASE("what can't be had is told, and offline nothing is asked") {
  PictureServer server;
  const std::string base = discord::server::base_url();
  {
    toolkit::testing::Harness harness;
    const Loaders loaders(harness.ctx(), {});
    CHECK(failure(shown(harness, base + "/missing.png")) == "the server answered 404");
    // The announced length is enough to refuse it: the server sends no body at all.
    CHECK(failure(shown(harness, base + "/huge.png")) == "the file is too big to show");
  }
  // Read after the block above has ended its loaders, so that none of their requests can still
  // raise the count.
  const int before = server.requests;
  toolkit::testing::Harness harness;
  const Loaders loaders(harness.ctx(), {.offline = true});
  harness.frame([&](toolkit::Context& ctx) { ctx.load_texture(base + "/icons/1.png"); });
  const char* grey = "https://cdn.discordapp.com/embed/avatars/1.png";
  CHECK(std::holds_alternative<toolkit::Texture>(shown(harness, grey)));
  CHECK(media::avatar_colour(grey) == toolkit::Colour{110, 102, 95, 255});  // and not that of its bubble
  std::this_thread::sleep_for(200ms);                                       // for a request that shouldn't come
  CHECK_FALSE(std::holds_alternative<toolkit::Texture>(harness.ctx().load_texture(base + "/icons/1.png")));
  CHECK(server.requests == before);
}

TEST_CASE("a picture that nobody looks at goes, one on the screen stays") {
  toolkit::testing::Harness harness;
  const Loaders loaders(harness.ctx(), {.offline = true});
  const std::string png = imaging::encode_png(imaging::Picture{6, 4}).value();
  for (const auto* address : {"bytes://seen.png", "bytes://once.png"}) harness.ctx().put_bytes(address, png);
  const auto texture = [&](std::string address) { return std::get<toolkit::Texture>(shown(harness, address)).key; };
  const auto seen = texture("bytes://seen.png"), once = texture("bytes://once.png");
  // Ten steps of 6 s make 60 s, more than the 45 s that an unused texture may stay. Each step is
  // also longer than the 5 s between sweeps, yet below the 10 s from which a pause is shortened.
  // The picture seen in each step keeps its key; the other is dropped and gets a new key when it
  // is made again.
  for (int i = 0; i < 10; ++i) {
    harness.advance(6);
    CHECK(texture("bytes://seen.png") == seen);
  }
  CHECK(texture("bytes://once.png") != once);
}

TEST_CASE("emoji that somebody has read stay longer than other pictures, but only the latest of very many") {
  toolkit::testing::Harness harness;
  const Loaders loaders(harness.ctx(), {.offline = true});
  const std::string png = imaging::encode_png(imaging::Picture{256, 256}).value();  // a texture takes 350 kB
  const auto address = [](int i) { return fmt::format("bytes://emojis/{}.png", i); };
  const auto texture = [&](int i) { return std::get<toolkit::Texture>(shown(harness, address(i))).key; };
  for (int i = 0; i < 9; ++i) harness.ctx().put_bytes(address(i), png);
  std::vector<drawcore::TextureKey> keys(9);
  // Each round takes 8 x 0.125 = 1 s, so from its first to its last use each of the eight emoji is
  // seen for about 11 s. That is over the 10 s that earn the longer stay.
  for (int second = 0; second < 12; ++second)
    for (int i = 0; i < 8; ++i) {
      keys[size_t(i)] = texture(i);
      harness.advance(0.125);
    }
  keys[8] = texture(8);  // only scrolled past
  for (int i = 0; i < 12; ++i) {
    harness.advance(6);
    // Nothing was put at this address. Asking for it still gives the texture cache the occasion to
    // sweep, without using any of the emoji.
    shown(harness, "bytes://other.png");
  }
  // After 72 s the emoji seen only once is past its 45 s. The others may stay 600 s, but idle ones
  // only up to 2 MiB, which is six textures of 349525 bytes. Those used last win, so 7 and 6 stay
  // and 0 goes.
  CHECK(texture(8) != keys[8]);
  CHECK(texture(7) == keys[7]);
  CHECK(texture(6) == keys[6]);
  CHECK(texture(0) != keys[0]);
}

TEST_CASE("of the many small pictures that were scrolled past, few are kept even for a moment") {
  toolkit::testing::Harness harness;
  const Loaders loaders(harness.ctx(), {.offline = true});
  const std::string png = imaging::encode_png(imaging::Picture{128, 128}).value();  // a texture takes 87 kB
  const auto address = [](int i) { return fmt::format("bytes://emojis/{}.png", i); };
  const auto texture = [&](int i) { return std::get<toolkit::Texture>(shown(harness, address(i))).key; };
  std::vector<drawcore::TextureKey> keys;
  size_t most_bytes = 0;
  for (int i = 0; i < 100; ++i) {
    harness.ctx().put_bytes(address(i), png);
    keys.push_back(texture(i));
    most_bytes = std::max(most_bytes, loaders.sizes().textures);
    harness.advance(0.1);
  }
  // All 100 would take 8.7 MB. Once the unused small ones exceed 4 MiB, at the 49th, they are cut
  // to 2 MiB, which is 24 textures. So the peak stays near 50 textures or 4.4 MB, and 80, the 20th
  // from the end, is still among those kept.
  CHECK(most_bytes < 6 << 20);
  for (const int i : {99, 90, 80}) CHECK(texture(i) == keys[size_t(i)]);
}

TEST_CASE("when one scrolls back, no small picture is missing even for a frame") {
  toolkit::testing::Harness harness;
  // The hooks do nothing, because no files lie behind these pictures.
  const auto textures = std::make_shared<LruTextures>(LruTextures::Hooks{.sweep = [] {}, .drop_bytes = [](auto) {}});
  harness.ctx().add_loader(std::shared_ptr<toolkit::TextureLoader>(textures));
  harness.ctx().add_loader(std::shared_ptr<toolkit::ImageLoader>(std::make_shared<SlowPictures>()));
  // Draws exactly one frame and doesn't wait, unlike shown, so a picture that is missing for a
  // single frame is noticed.
  const auto is_there = [&](int i) {
    toolkit::TextureLoad load;
    harness.frame([&](toolkit::Context& ctx) { load = ctx.load_texture(fmt::format("https://x.org/{}.png", i)); });
    return std::holds_alternative<toolkit::Texture>(load);
  };
  for (int i = 0; i < 100; ++i) {
    // The first frame finds the loader pending, the second gets the picture.
    CHECK_FALSE(is_there(i));
    CHECK(is_there(i));
    harness.advance(0.1);
  }
  CHECK(textures->byte_size() < 6 << 20);
  // The loader has forgotten them all and would answer Pending first. Textures that were dropped
  // must therefore come back from the copies that the texture cache keeps of small pictures; these
  // have 64 KiB of pixels, below its limit of 128 KiB.
  for (int i = 99; i >= 0; --i) CHECK(is_there(i));
}

TEST_CASE("a small file with a big picture does not hold up the interface") {
  toolkit::testing::Harness harness;
  const Loaders loaders(harness.ctx(), {.offline = true});
  imaging::Picture picture{1024, 1024};
  // The first pixel has a colour but no opacity, the second is half transparent. With them the
  // last check also covers how both conversions treat alpha.
  std::ranges::copy(std::array<uint8_t, 8>{200, 100, 50, 0, 255, 255, 255, 128}, picture.rgba.begin());
  const std::string address = "bytes://pasted.png", file = imaging::encode_png(picture).value();
  harness.ctx().put_bytes(address, file);
  // Pending on the first call means that the decoding wasn't done within it.
  CHECK(std::holds_alternative<toolkit::Pending>(harness.ctx().load_image(address, {})));
  REQUIRE(std::holds_alternative<toolkit::Texture>(shown(harness, address)));
  CHECK(decode_image(file)->pixels->pixels == to_image(picture)->pixels);
}

TEST_CASE("no SVG from the network is drawn, whether its name or its type says so") {
  PictureServer server;
  toolkit::testing::Harness harness;
  const Loaders loaders(harness.ctx(), {});
  // The ending is seen plainly, before a query, not at all, and only in the fragment, which isn't
  // sent to the server. Each path contains "/drawing", so the server answers each with the SVG.
  for (const char* path : {"/drawing.svg", "/drawing.svg?x=1", "/drawing.png", "/drawing#.svg"})
    CHECK(failure(shown(harness, discord::server::base_url() + path)) == "this is no picture of a known format");
  harness.ctx().put_bytes("bytes://own.svg", std::string(DRAWING));
  CHECK(std::holds_alternative<toolkit::Texture>(shown(harness, "bytes://own.svg")));
}

TEST_CASE("a picture is kept in the size shown, and gets finer when it is shown larger") {
  toolkit::testing::Harness harness;
  const Loaders loaders(harness.ctx(), {.offline = true});
  harness.ctx().put_bytes("bytes://big.png", imaging::encode_png(imaging::Picture{2048, 2048}).value());
  const auto width = [&](toolkit::SizeHint hint) {
    return std::get<toolkit::Texture>(shown(harness, "bytes://big.png", hint)).size.x;
  };
  CHECK(width({.pixels = toolkit::Vec2{100, 100}}) == 256);
  // The coarse texture stays on show until the finer one is loaded, so shown returns at once with
  // 256 and the wait has to be done here.
  const auto end = std::chrono::steady_clock::now() + 60s;
  while (width({}) == 256 && std::chrono::steady_clock::now() < end) continue;
  CHECK(width({}) == 2048);
}

TEST_CASE("an animation that would take a gigabyte to read is refused by its header, a large photo isn't") {
  using namespace std::string_view_literals;
  // The suffix sv keeps the length of the literal; without it the view would end at the first zero
  // byte.
  CHECK_FALSE(bytes_to_decode("GIF89a\0\x20\0\x20\0\0\0;"sv, true));
  constexpr auto PHOTO = "RIFF\x20\0\0\0WEBPVP8L\x14\0\0\0\x2F\x6F\xD7\xE7\x03\0\0\0\0\0\0\0\0"sv;  // 6000 x 4000
  // A refusal would count as 0 and fail here. The result is in bytes, so it must exceed the 24
  // million pixels.
  CHECK(bytes_to_decode(PHOTO, false).value_or(0) > 6000 * 4000);
}

TEST_CASE("large files all arrive, though few of them are in memory at once") {
  PictureServer server;
  toolkit::testing::Harness harness;
  const Loaders loaders(harness.ctx(), {});
  const auto address = [](int i) { return fmt::format("{}/padded/{}.png", discord::server::base_url(), i); };
  // Asks for all eight in one frame. With 8 MiB of padding each they come to over 64 MiB, more
  // than the 48 MiB that the cache of files keeps.
  harness.frame([&](toolkit::Context& ctx) {
    for (int i = 0; i < 8; ++i) ctx.load_texture(address(i));
  });
  for (int i = 0; i < 8; ++i) {
    const toolkit::TextureLoad load = shown(harness, address(i));
    CHECK(failure(load) == "");
    CHECK_FALSE(std::holds_alternative<toolkit::Pending>(load));
  }
}

TEST_CASE("a picture whose download breaks off is asked for again") {
  PictureServer server;
  toolkit::testing::Harness harness;
  const Loaders loaders(harness.ctx(), {});
  CHECK(failure(shown(harness, discord::server::base_url() + "/cut/1.png")) == "");
  // One request for the cut answer and one for the whole: the loaders repeat it themselves,
  // without showing a failure in between.
  CHECK(server.requests == 2);
}

TEST_CASE("the cache of files keeps what was used last, within its budget") {
  BytesCache cache;
  const auto now = BytesCache::Clock::now();
  // Plays the part of a download: the first question finds nothing, which tells the caller to
  // fetch, and the answer is accepted because somebody waits for it.
  const auto put = [&](const std::string& key, size_t megabytes, std::chrono::seconds when) {
    CHECK_FALSE(cache.ask(key, now + when));
    CHECK(cache.answer(key, toolkit::Bytes{std::make_shared<const std::string>(megabytes << 20, 'x'), ""}, now + when));
  };
  // 30 and 20 MiB exceed the budget of 48, so "a", used earlier, goes and 20 remain. At 31 s "b"
  // has been unused for 30 s and is swept.
  put("a", 30, 0s);
  put("b", 20, 1s);  // together more than 48
  CHECK(cache.byte_size() == 20 << 20);
  cache.sweep(now + 31s);
  CHECK(cache.byte_size() == 0);

  put("large", 60, 32s);
  CHECK(cache.byte_size() == 60 << 20);  // otherwise it would be fetched endlessly

  CHECK_FALSE(cache.ask("c", now));
  CHECK(cache.answer("c", toolkit::LoadFailed{"no"}, now));
  // A failure is remembered for 30 s: at 29 s it is still the answer, at 30 s the file may be
  // fetched again.
  CHECK(std::holds_alternative<toolkit::LoadFailed>(*cache.ask("c", now + 29s)));
  CHECK_FALSE(cache.ask("c", now + 30s));
  // This failure is 5 s old and would hold for another 25, but forget_failures ends it at once.
  CHECK(cache.answer("c", toolkit::LoadFailed{"no network"}, now - 5s));
  CHECK(cache.ask("c", now));
  forget_failures();
  CHECK_FALSE(cache.ask("c", now));
  cache.forget("c");
  // Nobody awaits "c" after forget, so an answer that comes late is refused.
  CHECK_FALSE(cache.answer("c", toolkit::LoadFailed{"late"}));

  CHECK_FALSE(cache.ask("d", now));
  CHECK(cache.ask("d", now + 8s));
  // The last question was at 8 s. At 15 s, 7 s later, the download is still wanted; at 20 s, 12 s
  // later, it is given up and its entry removed.
  CHECK(cache.keep_if_awaited("d", now + 15s));
  CHECK_FALSE(cache.keep_if_awaited("d", now + 20s));
  CHECK_FALSE(cache.ask("d", now + 20s));  // after scrolling back, it is loaded again
}

TEST_CASE("files of conversations stay off the disk") {
  // Pins the naming: if it changed, files already on the disk would no longer be found.
  CHECK(cache_file_name("abc") == "e71fa2190541574b0003");
  const Folder folder;
  const DiskCache cache(folder.path);
  cache.write("https://x.org/icons/a.png", "picture");
  cache.write("https://x.org/attachments/a.png", "picture");
  CHECK(cache.read("https://x.org/icons/a.png") == "picture");
  // The two addresses differ only in the folder of their path, and that alone decides whether
  // write stores anything.
  CHECK_FALSE(cache.read("https://x.org/attachments/a.png"));
}
