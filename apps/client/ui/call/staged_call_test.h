/*
 * Stages a call for tests by writing the client's state directly. StagedCall signs ana in to a
 * test server, and enter() makes her client believe that it is connected; it comes first, and
 * seat() and watch() then add people and streams. StillCameras and StillStream stand where the
 * engine's video would be and hand out the pictures a test has stored in them. After a change on
 * the server, settle() lets the client catch up before the screen is examined.
 */
#pragma once

#include <cstdlib>
#include <map>
#include <memory>

#include <fmt/format.h>

#include "app/navigation.h"
#include "calls/camera.h"
#include "calls/golive/golive.h"
#include "calls/voice_call.h"
#include "discord/testing/voice_states.h"
#include "store/channels.h"
#include "testing/signed_in.h"
#include "ui/widgets/names.h"

// A call as the screens see it, without an engine behind it.
namespace ui::call {

// Red rises from left to right and green from top to bottom, so a flipped or cropped picture is
// noticeable; blue tells pictures apart. In a picture 320 wide, the last column gets red 319 * 160
// / 320 = 159.
inline voice::Picture ramp_picture(uint32_t width, uint32_t height, uint8_t blue) {
  // Widened before multiplying, so that large sizes don't overflow 32 bits.
  const auto rgba = std::make_shared<uint8_t[]>(size_t{width} * height * 4);
  for (size_t i = 0; i < size_t{width} * height; ++i)
    std::ranges::copy(
        std::array<uint8_t, 4>{uint8_t(i % width * 160 / width), uint8_t(i / width * 160 / height), blue, 255},
        &rgba[i * 4]);
  return {rgba, width, height, 1};
}

struct StillCameras : voice::RemoteVideoFrames {
  std::map<voice::UserId, voice::Picture> pictures;

  std::optional<voice::Picture> latest(voice::UserId user, bool) override {
    // Looks before indexing, since operator[] would add an empty picture for an unknown user.
    return pictures.contains(user) ? std::optional(pictures[user]) : std::nullopt;
  }
  void set_box(voice::UserId, uint32_t, uint32_t) override {}
};

struct StillStream : voice::WatchedStream {
  std::optional<voice::Picture> picture;

  std::optional<voice::Picture> latest() override { return picture; }
  voice::VideoStats stats() override {
    // No picture, no numbers. The others are fixed, so that saved pictures stay the same from run
    // to run.
    if (!picture) return {};
    return {
        .backend = "OpenH264", .width = 1278, .height = 718, .frames_per_second = 29.6f, .kilobits_per_second = 2450};
  }
  void stop() override {}
  void set_volume(uint16_t) override {}
};

struct StagedCall {
  // Declared before ana, who is built on it and so has to be destroyed first.
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  std::shared_ptr<StillCameras> cameras = std::make_shared<StillCameras>();
  Snowflake channel = discord::testing::LOUNGE;

  Snowflake id(std::string_view name) { return server.person(name).id; }
  golive::Streams& streams() { return ana.app.state<golive::Streams>(); }

  void show() {
    app::open_view(ana.app, store::guild_of(ana.app.store(), channel), channel);
    server.settle();
  }

  // Joins through the server's world, so the client learns of it as it would of a real person.
  void seat(std::string_view name, const json::Value& flags = {}) {
    discord::testing::join_voice(server.world, server.channel(channel), id(name), {}, flags);
    server.settle();
  }

  // Puts ana into the call without telling the server, so that no media session starts.
  void enter() {
    const auto guild = store::guild_of(ana.app.store(), channel);
    const auto now = std::chrono::steady_clock::now();
    auto& [course, call] = ana.app.state<voice_call::Current>();
    // The wish, the line and the call below describe one connection and have to name the same
    // guild, channel and moment.
    course.wish = {.seat = {guild, channel}, .was_granted = true, .was_connected = true};
    course.line = voice_call::course::Connected{.attempt = 1, .since = now};
    call = {.guild = guild, .channel = channel, .connected = true, .first_connected_at = now, .joined_at = now};
    // Shared with the fixture, so pictures that a test adds later show up too.
    ana.app.state<camera::RemoteCameras>().frames = cameras;
    show();
  }

  // The feed starts without a picture; the test sets one through the reference. That stays valid
  // while the entry in the list holds its handle, even if the list grows.
  StillStream& watch(std::string_view name) {
    const auto feed = std::make_shared<StillStream>();
    golive::WatchedStream& stream = streams().watched.emplace_back();
    stream.streamer = id(name);
    stream.channel = channel;
    stream.requested_at = std::chrono::steady_clock::now();
    stream.live = true;
    stream.handle = feed;
    return *feed;
  }

  // Found by id, since the sidebar has rows with the same names.
  Rect tile(std::string_view name) {
    server.settle();
    const WidgetNode* node = ana.screen.find(Id::of("call_tile", id(name)));
    // An empty rectangle means that no such tile is on the screen.
    return node ? node->rect : Rect{};
  }

  void picture(std::string_view name) {
    // Saves nothing unless PICTURES names a folder; "share-picker" then becomes
    // call-share-picker.png in it.
    if (const char* folder = std::getenv("PICTURES")) ana.save_picture(fmt::format("{}/call-{}.png", folder, name));
  }

  void click_at(Vec2 at, int times = 1) {
    // Time passes first, so that an earlier click doesn't make this one a double click. Between
    // repeated clicks there is no such advance, so times = 2 gives a double click.
    ana.screen.advance(1);
    ana.screen.move(at);
    ana.frame();
    for (int i = 0; i < times; ++i) {
      ana.screen.press();
      ana.frame();
      ana.screen.release();
      ana.frame();
    }
    server.settle();
  }
};

}
