/*
 * Checks the signaling readers and builders against exact results. JSON goes in, and what comes
 * out is compared as a number, as the short text of streams_in or as the whole message, where even
 * the order of keys counts. Both roles share one table, so a row shows where they differ.
 */
#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/json/parse.h"
#include "voice/signaling/messages.h"

using namespace voice;

namespace {

// Folds three outcomes into one text: the error, "no news" when there is no list, or "ssrc/rtx "
// for each stream. An empty text therefore means an empty list, and a stream without rtx shows 0,
// as in "7/0 ".
std::string streams_in(Role role, std::string_view payload) {
  const auto streams = signaling::read_video_streams(role, json::parse(payload).value());
  if (!streams) return streams.error().text;
  if (!*streams) return "no news";
  std::string text;
  for (const VideoSsrcs& stream : **streams) text += fmt::format("{}/{} ", stream.ssrc, stream.rtx.value_or(0));
  return text;
}

}

TEST_CASE("messages: a call and a watcher read an announcement of video each in their way") {
  struct Case {
    std::string payload, call, watch;
  };
  const Case cases[]{
      {"{}", "no news", "no news"},
      {R"({"streams": []})", "", ""},
      {R"({"video_ssrc": 5, "rtx_ssrc": 6})", "5/6 ", "5/6 "},
      {R"({"video_ssrc": 5, "streams": [{"ssrc": 5, "rtx_ssrc": 6}]})", "5/6 ", "5/6 "},
      {R"({"video_ssrc": 0, "streams": [{"ssrc": 7}]})", "", "7/0 "},
      {R"({"streams": [{"ssrc": 7, "active": false}, {"ssrc": 8, "type": "screen"}, 3, {"ssrc": 9}, {"ssrc": 10}]})",
       "9/0 ", "7/0 9/0 "},
      {R"({"streams": 3})", "no news", "Invalid video stream announcement"},
      {R"({"video_ssrc": null})", "", "Invalid video SSRC"},
  };
  for (const Case& row : cases) {
    CAPTURE(row.payload);
    CHECK(streams_in(Role::Call, row.payload) == row.call);
    CHECK(streams_in(Role::Watch, row.payload) == row.watch);
  }
}

TEST_CASE("messages: a user is a text of digits above zero") {
  const auto read = [](json::Value id) { return signaling::read_participant(json::object({{"user_id", id}})); };
  CHECK(read("+42").value() == 42);
  // The last text is 2^64, one more than a uint64_t can hold. One leading plus is accepted above,
  // two are not.
  for (const std::string id : {"0", "", "+", "-5", "++5", "4a", "18446744073709551616"}) CHECK_MESSAGE(!read(id), id);
  CHECK_FALSE(read(42));
}

TEST_CASE("messages: a camera is announced with its size and withdrawn with zeros") {
  const Ssrcs own{1, 2, 3};
  CHECK(signaling::build_video(own, VideoFormat{1280, 720, 30, 4'000'000}).bytes ==
        R"({"d":{"audio_ssrc":1,"rtx_ssrc":3,"streams":[{"active":true,"max_bitrate":4000000,"max_framerate":30,)"
        R"("max_resolution":{"height":720,"type":"fixed","width":1280},"quality":100,"rid":"100","rtx_ssrc":3,)"
        R"("ssrc":2,"type":"video"}],"video_ssrc":2},"op":12})");
  // Without a format the audio SSRC stays, while video and rtx become 0 although own holds 2 and
  // 3.
  CHECK(signaling::build_video(own, {}).bytes ==
        R"({"d":{"audio_ssrc":1,"rtx_ssrc":0,"streams":[],"video_ssrc":0},"op":12})");
}
