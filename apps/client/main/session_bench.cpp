#include <atomic>
#include <cstdio>
#include <ctime>
#include <thread>

#include <doctest/doctest.h>
#include <fmt/format.h>
#include <zlib.h>

#include "app/account/session.h"
#include "app/navigation.h"
#include "backend/events/messages.h"
#include "backend/events/session.h"
#include "backend/link.h"
#include "backend/thread_pipe.h"
#include "base/json/parse.h"
#include "base/json/reader.h"
#include "main/frame_steps.h"
#include "net/connection.h"
#include "net/runtime.h"
#include "net/websocket.h"
#include "store/store.h"
#include "style/fonts.h"
#include "style/toolkit_style.h"
#include "testing/big_account.h"
#include "toolkit/testing.h"

namespace {

using Clock = std::chrono::steady_clock;
using toolkit::Context;

double ms(Clock::duration time) {
  return std::chrono::duration<double, std::milli>(time).count();
}

struct Screen {
  toolkit::testing::Harness screen;
  app::App app;

  explicit Screen(std::unique_ptr<backend::Link> link) : app(screen.ctx(), std::move(link)) {
    fonts::install_fonts(screen.ctx(), "en-US");
    palette::apply(palette::for_theme("dark"), screen.ctx());
  }
  void frame() {
    screen.frame([&](Context& ctx) { client::run_frame(app, ctx); });
  }
};

// As the gateway sends it: each payload ends with a full flush.
std::string compressed(z_stream& stream, const std::string& payload) {
  std::string bytes(payload.size() / 2 + 1024, 0);
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(payload.data()));
  stream.avail_in = uInt(payload.size());
  stream.next_out = reinterpret_cast<Bytef*>(bytes.data());
  stream.avail_out = uInt(bytes.size());
  deflate(&stream, Z_SYNC_FLUSH);
  bytes.resize(bytes.size() - stream.avail_out);
  return bytes;
}

struct Gateway {
  std::atomic<uint16_t> port = 0;
  std::string hello, ready;
  Clock::time_point sent;
};

net::Task<std::string> read_head(net::Connection connection) {
  std::string head;
  while (!head.contains("\r\n\r\n") && co_await connection.read(head)) {
  }
  co_return head;
}

net::Headers headers_of(std::string_view head) {
  net::Headers headers;
  for (size_t at = head.find("\r\n") + 2; at < head.size();) {
    const size_t end = head.find("\r\n", at), colon = head.find(": ", at);
    if (end == head.npos || colon > end) break;
    headers.push_back({std::string(head.substr(at, colon - at)), std::string(head.substr(colon + 2, end - colon - 2))});
    at = end + 2;
  }
  return headers;
}

// Serves one connection for the gateway. All other requests get no answer.
net::Task<> serve(std::shared_ptr<Gateway> gateway) {
  const net::Listener listener;
  gateway->port = listener.port();
  while (true) {
    const net::Connection connection = co_await listener.accept();
    const std::string head = co_await read_head(connection);
    if (!head.starts_with("GET /gateway")) continue;
    const net::WebSocket socket = accept_websocket(connection, headers_of(head));
    socket.send(gateway->hello, true);
    while (const auto message = co_await socket.receive()) {
      if (!message->bytes.contains("\"op\":2")) continue;
      gateway->sent = Clock::now();
      socket.send(gateway->ready, true);
    }
  }
}

}

TEST_CASE("bench: session, from the last byte of a READY of 10 MB to the first full frame") {
  const std::string ready = testing::big_account::ready_text();
  std::vector<double> times;
  for (int round = 0; round < 5; ++round) {
    z_stream stream{};
    deflateInit(&stream, 6);
    auto gateway = std::make_shared<Gateway>();
    gateway->hello = compressed(stream, R"({"op":10,"d":{"heartbeat_interval":41250},"s":null,"t":null})");
    gateway->ready = compressed(stream, R"({"op":0,"s":1,"t":"READY","d":)" + ready + "}");
    deflateEnd(&stream);
    std::thread([gateway] { net::run_loop(serve(gateway)); }).detach();

    Screen client(backend::spawn_network_thread(false));
    client.frame();
    while (!gateway->port) std::this_thread::yield();
    client.app.state<app::Session>().server = fmt::format("http://127.0.0.1:{}", gateway->port.load());
    app::start_session(client.app, {}, "token");
    while (!client.app.store()->me) client.frame();
    client.frame();  // the frame before drew while the servers were being loaded
    times.push_back(ms(Clock::now() - gateway->sent));
  }
  std::ranges::sort(times);
  std::printf("READY of %.1f MB on screen after %.1f ms (fastest %.1f)\n", double(ready.size()) / 1e6,
              times[times.size() / 2], times[0]);
}

TEST_CASE("bench: session, 5,000 dispatches a second") {
  constexpr int PER_SECOND = 5000, FRAMES = 120, PER_FRAME = PER_SECOND / 60;
  auto pipe = std::make_shared<backend::ThreadPipe>([](std::optional<base::Parcel>) {});
  Screen client(std::make_unique<backend::Link>(pipe));
  client.app.state<app::Session>().wanted = true;
  const backend::EventSender events(pipe);
  const auto dispatch = [&](const char* name, std::string data) {
    events.send(backend::events::Gateway{discord::gateway::Dispatch{name, std::move(data)}});
  };
  dispatch("READY", testing::big_account::ready_text());
  client.frame();
  const auto open = app::place(client.app).channel;
  REQUIRE(open);
  std::vector<discord::model::Message> page;
  for (int i = 0; i < 50; ++i) {
    page.push_back(json::parse_as<discord::model::Message>(testing::big_account::message_text(i)).value());
    page.back().channel_id = *open;
  }
  events.send(backend::events::MessagesLoaded{*open, {}, std::move(page)});
  for (int i = 0; i < 10; ++i) client.frame();
  REQUIRE(client.screen.painted("Does anybody know when the next one is? 49"));
  double busy = 0;
  for (int frame = 0, number = 0; frame < FRAMES; ++frame) {
    for (int i = 0; i < PER_FRAME; ++i) dispatch("MESSAGE_CREATE", testing::big_account::message_text(number++));
    const auto start = Clock::now();
    client.frame();
    busy += ms(Clock::now() - start);
  }
  std::printf("5,000 dispatches a second: the interface thread is busy %.0f%% of the time\n",
              busy / (FRAMES * 1000 / 60.0) * 100);
}
