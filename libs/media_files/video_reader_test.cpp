#include <algorithm>
#include <initializer_list>
#include <string>
#include <thread>

#include <arpa/inet.h>
#include <doctest/doctest.h>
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

// An AVI file with one grey picture, not packed.
std::string grey_video(uint32_t width, uint32_t height) {
  const std::string planes(width * height * 3 / 2, char(128));
  const std::string head = chunk("avih", numbers({40'000, 0, 0, 0, 1, 0, 1, 0, width, height, 0, 0, 0, 0}));
  const std::string stream =
      chunk("strh", "vidsI420" + numbers({0, 0, 0, 1, 25, 0, 1, 0, 0, 0, 0, 0})) +
      chunk("strf", numbers({40, width, height, 12 << 16 | 1}) + "I420" + numbers({0, 0, 0, 0, 0}));
  return chunk("RIFF", "AVI " + chunk("LIST", "hdrl" + head + chunk("LIST", "strl" + stream)) +
                           chunk("LIST", "movi" + chunk("00dc", planes)));
}

struct OneAnswerServer {
  OneAnswerServer(const std::string& head, const std::string& body) {
    sockaddr_in place{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof place;
    bind(listener, reinterpret_cast<sockaddr*>(&place), size);
    getsockname(listener, reinterpret_cast<sockaddr*>(&place), &size);
    listen(listener, 4);
    address = "http://127.0.0.1:" + std::to_string(ntohs(place.sin_port)) + "/film.avi";
    thread = std::thread([this, answer = "HTTP/1.1 " + head + "\r\nConnection: close\r\n\r\n" + body] {
      for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client))
        if (char request[2000]; recv(client, request, sizeof request, 0) > 0)
          send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
    });
  }
  ~OneAnswerServer() {
    shutdown(listener, SHUT_RDWR);
    thread.join();
    close(listener);
  }

  int listener = socket(AF_INET, SOCK_STREAM, 0);
  std::string address;
  std::thread thread;
};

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
  const OneAnswerServer host("200 OK", grey_video(8, 8));
  const OneAnswerServer detour("302 Found\r\nLocation: " + host.address, "");
  const std::atomic<bool> given_up = false;
  CHECK(open_video_at(host.address, given_up, {100, 100}));
  const auto video = open_video_at(detour.address, given_up, {100, 100});
  REQUIRE_FALSE(video);
  CHECK(video.error().text == "redirected to an address that isn't https");
}
