#include <algorithm>
#include <cstring>
#include <functional>
#include <initializer_list>
#include <string>
#include <thread>

#include <arpa/inet.h>
#include <doctest/doctest.h>
#include <fmt/format.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/carried.h"
#include "media_files/video_reader.h"

extern "C" const base::CarriedFile carried_demo_animation_0_mp4;

using namespace media_files;

namespace {

std::string numbers(std::initializer_list<uint32_t> all) {
  std::string bytes;
  for (const uint32_t number : all)
    for (const int shift : {0, 8, 16, 24}) bytes += char(number >> shift);
  return bytes;
}

std::string chunk(const std::string& name, const std::string& content) {
  return name + numbers({uint32_t(content.size())}) + content;
}

// An AVI file of grey pictures, not packed.
std::string grey_video(uint32_t width, uint32_t height, uint32_t count = 1) {
  std::string pictures;
  for (uint32_t i = 0; i < count; ++i) pictures += chunk("00dc", std::string(width * height * 3 / 2, char(128)));
  const std::string head = chunk("avih", numbers({40'000, 0, 0, 0, count, 0, 1, 0, width, height, 0, 0, 0, 0}));
  const std::string stream =
      chunk("strh", "vidsI420" + numbers({0, 0, 0, 1, 25, 0, count, 0, 0, 0, 0, 0})) +
      chunk("strf", numbers({40, width, height, 12 << 16 | 1}) + "I420" + numbers({0, 0, 0, 0, 0}));
  return chunk("RIFF", "AVI " + chunk("LIST", "hdrl" + head + chunk("LIST", "strl" + stream)) +
                           chunk("LIST", "movi" + pictures));
}

struct Answer {
  std::string head, body;
};

struct Host {
  explicit Host(Answer always) : Host([=](std::string_view) { return always; }) {}
  explicit Host(std::function<Answer(std::string_view request)> answer_to) {
    sockaddr_in place{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof place;
    bind(listener, reinterpret_cast<sockaddr*>(&place), size);
    getsockname(listener, reinterpret_cast<sockaddr*>(&place), &size);
    listen(listener, 4);
    address = "http://127.0.0.1:" + std::to_string(ntohs(place.sin_port)) + "/film.avi";
    thread = std::thread([this, answer_to] {
      for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client)) {
        char request[2000]{};
        if (recv(client, request, sizeof request - 1, 0) <= 0) continue;
        const auto [head, body] = answer_to(request);
        const std::string answer = "HTTP/1.1 " + head + "\r\nConnection: close\r\n\r\n" + body;
        send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
      }
    });
  }
  ~Host() {
    shutdown(listener, SHUT_RDWR);
    thread.join();
    close(listener);
  }

  int listener = socket(AF_INET, SOCK_STREAM, 0);
  std::string address;
  std::thread thread;
};

Result<int> count_pictures(const std::string& address) {
  const std::atomic<bool> given_up = false;
  const auto video = open_video_at(address, given_up, {100, 100});
  REQUIRE(video);
  for (int count = 0;; ++count) {
    const auto frame = (*video)->next();
    if (!frame) return std::unexpected(frame.error());
    if (!*frame) return count;
  }
}

}

TEST_CASE("a video of any width is whole up to its right edge") {
  for (const uint32_t width : {100u, 220u, 320u, 498u}) {
    CAPTURE(width);
    const std::string file = grey_video(width, 8);
    const auto video = open_video(file, {1000, 1000});
    REQUIRE(video);
    const imaging::Picture picture = (*video)->next().value().value().picture;
    CHECK(picture.width == width);
    CHECK(picture.rgba.size() == width * 8 * 4);
    CHECK(std::ranges::min(picture.rgba) > 100);
  }
}

TEST_CASE("a video gives its pictures in order, from any place on") {
  const auto video = open_video(carried_demo_animation_0_mp4.text(), {100, 1000});
  REQUIRE(video);
  REQUIRE((*video)->frame_count);
  uint64_t count = 0;
  std::chrono::microseconds last{-1};
  for (auto frame = (*video)->next(count == 0); frame && *frame; frame = (*video)->next(count == 0)) {
    CHECK((*frame)->picture.width == (count == 0 ? 100 : 0));
    CHECK((*frame)->time > last);
    last = (*frame)->time;
    ++count;
  }
  CHECK(count == (*video)->frame_count);
  REQUIRE((*video)->seek({}));
  CHECK((*(*video)->next())->time.count() == 0);
}

TEST_CASE("what is no video, or names other files, is refused") {
  CHECK_FALSE(open_video("hello", {100, 100}));
  CHECK_FALSE(open_video("#EXTM3U\n#EXTINF:1,\n/etc/passwd\n", {100, 100}));
}

TEST_CASE("a video is not played from another host that a redirect names in the clear") {
  const Host host(Answer{"200 OK", grey_video(8, 8)});
  const Host detour(Answer{"302 Found\r\nLocation: " + host.address, ""});
  const std::atomic<bool> given_up = false;
  CHECK(open_video_at(host.address, given_up, {100, 100}));
  const auto video = open_video_at(detour.address, given_up, {100, 100});
  REQUIRE_FALSE(video);
  CHECK(video.error().text == "redirected to an address that isn't https");
}

TEST_CASE("a video goes on where its connection was cut, and fails if it can't") {
  constexpr size_t BEFORE_THE_CUT = 50'000;
  const std::string file = grey_video(64, 48, 40);
  const Host with_ranges([&](std::string_view request) {
    const size_t from = std::stoul(std::string(request.substr(request.find("bytes=") + 6)));
    return Answer{fmt::format("206 Partial Content\r\nContent-Range: bytes {}-{}/{}\r\nContent-Length: {}", from,
                              file.size() - 1, file.size(), file.size() - from),
                  file.substr(from, BEFORE_THE_CUT)};
  });
  CHECK(count_pictures(with_ranges.address).value_or(0) == 40);
  const Host without(Answer{fmt::format("200 OK\r\nContent-Length: {}", file.size()), file.substr(0, BEFORE_THE_CUT)});
  CHECK_FALSE(count_pictures(without.address));
}

TEST_CASE("a video whose index comes last isn't waited for when its host can't go back") {
  std::string file(carried_demo_animation_0_mp4.text());
  const size_t index = file.find("moov") - 4, pictures = file.find("mdat") - 4;
  std::rotate(file.begin() + ptrdiff_t(index), file.begin() + ptrdiff_t(pictures), file.end());
  const Host host(Answer{fmt::format("200 OK\r\nContent-Length: {}", file.size()), file});
  const std::atomic<bool> given_up = false;
  const auto video = open_video_at(host.address, given_up, {100, 100});
  REQUIRE_FALSE(video);
  CHECK(video.error().text == "the server sends it only as a whole");
}

TEST_CASE("a video that was filmed upright is shown upright") {
  const auto first_picture = [](std::string_view file) {
    return open_video(file, {2000, 2000}).value()->next().value().value().picture;
  };
  std::string file(carried_demo_animation_0_mp4.text());
  const imaging::Picture lying = first_picture(file);
  const size_t matrix = file.find("tkhd") + 44;
  constexpr uint32_t ONE = 0x0100, MINUS_ONE = 0xFFFF;  // 16.16 with the high byte first
  const uint32_t right = lying.width - 1, bottom = lying.height - 1, x = lying.width / 2 + 9, y = lying.height / 2 - 5;
  const struct {
    std::string matrix;
    uint32_t width, x, y;
  } CASES[] = {{numbers({0, ONE, 0, MINUS_ONE, 0}), lying.height, bottom - y, x},
               {numbers({MINUS_ONE, 0, 0, 0, MINUS_ONE}), lying.width, right - x, bottom - y},
               {numbers({0, MINUS_ONE, 0, ONE, 0}), lying.height, y, right - x}};
  for (const auto& turn : CASES) {
    const imaging::Picture picture = first_picture(file.replace(matrix, turn.matrix.size(), turn.matrix));
    REQUIRE(picture.width == turn.width);
    CHECK(picture.rgba != lying.rgba);
    CHECK(std::memcmp(picture.row(turn.y) + turn.x * 4, lying.row(y) + x * 4, 4) == 0);
  }
}
