#include <atomic>
#include <functional>
#include <future>
#include <thread>
#include <vector>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "media/host_test.h"
#include "media/net_images/downloads.h"

using media::LocalHost, media::say;
using namespace std::chrono_literals;

namespace net_images {
namespace {

std::future<Download> get(
    Downloads& downloads, const std::string& address, int owner,
    std::function<bool()> is_awaited = [] { return true; }) {
  const auto answer = std::make_shared<std::promise<Download>>();
  downloads.get({.address = address,
                 .owner = media::Owner(owner),
                 .is_awaited = std::move(is_awaited),
                 .done = [=](Download download) { answer->set_value(std::move(download)); }});
  return answer->get_future();
}

}

TEST_CASE("a download that is cut off goes on where it was, unless the file has changed") {
  std::string file(100'000, 'a');
  std::vector<std::string> ranges;
  std::string version = "\"1\"";
  const LocalHost host([&](int client, std::string_view request) {
    const size_t at = request.find("Range: bytes=");
    const bool is_same = request.contains("If-Range: " + version);
    const size_t from = at == request.npos || !is_same ? 0 : std::stoul(std::string(request.substr(at + 13)));
    ranges.push_back(fmt::format("{}", from));
    say(client, fmt::format("HTTP/1.1 {}\r\nContent-Range: bytes {}-{}/{}\r\nContent-Length: {}\r\nETag: {}\r\n"
                            "Accept-Ranges: bytes\r\nContent-Type: image/png\r\nConnection: close\r\n\r\n",
                            from ? "206 Partial Content" : "200 OK", from, file.size() - 1, file.size(),
                            file.size() - from, version));
    if (ranges.size() == 1) {
      say(client, file.substr(0, 40'000));
    } else if (ranges.size() == 2) {
      say(client, file.substr(from, 20'000));
      version = "\"2\"";
      file.assign(100'000, 'b');
    } else {
      say(client, file.substr(from));
    }
  });
  Downloads downloads;
  const Download download = get(downloads, host.address, 1).get();
  CHECK(download.error == "");
  CHECK(download.mime == "image/png");
  CHECK(download.bytes == file);
  CHECK(ranges == std::vector<std::string>{"0", "40000", "0"});
}

TEST_CASE("hosts that let bytes trickle don't hold up a slow file of somebody else") {
  std::atomic<bool> is_over = false;
  const LocalHost host([&](int client, std::string_view request) {
    const bool trickles = request.contains("/trickle");
    say(client, "HTTP/1.1 200 OK\r\nContent-Length: 100\r\nAccept-Ranges: bytes\r\nETag: \"1\"\r\n\r\n");
    for (int i = 0; i < (trickles ? 99 : 100) && !is_over && say(client, "x"); ++i)
      std::this_thread::sleep_for(trickles ? 100ms : 5ms);
  });
  Downloads downloads(200ms);
  std::vector<std::future<Download>> tricklers;
  for (int owner : {1, 2})
    tricklers.push_back(get(downloads, fmt::format("{}/trickle/{}", host.address, owner), owner));
  std::this_thread::sleep_for(500ms);
  auto slow = get(downloads, host.address, 3);
  CHECK(slow.wait_for(5s) == std::future_status::ready);
  for (const auto& each : tricklers) CHECK(each.wait_for(0s) == std::future_status::timeout);
  is_over = true;
}

TEST_CASE("pictures that were scrolled past don't keep what is in sight waiting, and lose nothing") {
  std::atomic<int> asked = 0;
  std::atomic<size_t> sent = 0;
  const LocalHost host([&](int client, std::string_view request) {
    const size_t at = request.find("Range: bytes="), size = 1000;
    const size_t from = at == request.npos ? 0 : std::stoul(std::string(request.substr(at + 13)));
    ++asked;
    say(client, fmt::format("HTTP/1.1 {} -\r\nContent-Range: bytes {}-{}/{}\r\nContent-Length: {}\r\nETag: \"1\"\r\n"
                            "Accept-Ranges: bytes\r\nConnection: close\r\n\r\n",
                            from ? 206 : 200, from, size - 1, size, size - from));
    for (size_t i = from; i < size && say(client, "x"); ++i, ++sent) std::this_thread::sleep_for(1ms);
  });
  Downloads downloads;
  std::atomic<bool> is_in_sight = true;
  for (int i = 0; i < 40; ++i)
    get(downloads, fmt::format("{}/{}", host.address, i), 1, [&] { return is_in_sight.load(); });
  while (sent < 600) std::this_thread::sleep_for(1ms);  // six have begun
  is_in_sight = false;
  CHECK(get(downloads, host.address + "/shown", 1).get().bytes.size() == 1000);
  CHECK(asked == 7);
  sent = 0;
  CHECK(get(downloads, host.address + "/0", 1).get().bytes == std::string(1000, 'x'));
  CHECK(sent < 1000);
}

}
