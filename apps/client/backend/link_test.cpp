#include <doctest/doctest.h>

#include "backend/dispatches.h"
#include "backend/link.h"
#include "backend/thread_pipe.h"

using namespace std::chrono_literals;

namespace {

struct Ping {
  int number = 0;
};

struct Ends {
  std::vector<int> received;
  bool interface_gone = false;
  std::shared_ptr<backend::ThreadPipe> pipe =
      std::make_shared<backend::ThreadPipe>([this](std::optional<base::Parcel> command) {
        if (command)
          received.push_back(command->look<Ping>().number);
        else
          interface_gone = true;
      });
};

}

TEST_CASE("commands arrive in order until the network thread ends; its end of the link tells it when ours goes") {
  Ends ends;
  {
    backend::Link link(ends.pipe);
    for (int number : {1, 2}) send_command(link, Ping{number});
    CHECK_FALSE(ends.interface_gone);
  }
  CHECK(ends.interface_gone);

  backend::Link link(ends.pipe);
  ends.pipe->stop_receiving();
  send_command(link, Ping{3});
  CHECK(ends.received == std::vector{1, 2});
}

TEST_CASE("events of an earlier session are dropped on the way, those of no session are not") {
  Ends ends;
  backend::Link link(ends.pipe);
  const backend::EventSender events(ends.pipe);
  events.for_session(1).send(Ping{1});
  events.send(Ping{2});
  events.for_session(2).send(Ping{3});
  CHECK(link.take(2)->look<Ping>().number == 2);
  CHECK(link.take(2)->look<Ping>().number == 3);
  CHECK_FALSE(link.take(2));
}

TEST_CASE("an event asks for a frame, at once or with those around it") {
  Ends ends;
  backend::Link link(ends.pipe);
  const backend::EventSender events(ends.pipe);
  events.send(Ping{});  // nobody draws yet
  std::vector<std::chrono::milliseconds> asked;
  link.on_redraw([&](std::chrono::milliseconds delay) { asked.push_back(delay); });
  const auto start = std::chrono::steady_clock::now();
  for (const char* name : {"MESSAGE_CREATE", "TYPING_START"}) events.send(Ping{}, backend::redraw_for(name));
  CHECK(asked == std::vector{0ms, 100ms});

  asked.clear();
  for (int i = 0; i < 50; ++i) events.send(Ping{}, backend::redraw_for("MESSAGE_CREATE"));
  const auto taken = std::chrono::steady_clock::now() - start;
  CHECK(std::ranges::count(asked, 0ms) <= taken / 100ms);
}
