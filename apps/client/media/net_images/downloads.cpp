#include "media/net_images/downloads.h"

#include <chrono>
#include <deque>
#include <thread>
#include <utility>

#include <fmt/format.h>
#include <pthread.h>

#include "net/http_client.h"
#include "net/runtime.h"
#include "platform/product.h"

namespace net_images {
namespace {

using Work = std::function<void()>;

constexpr size_t AT_ONCE = 12;

Download to_download(Result<net::HttpAnswer, net::HttpError> answer) {
  if (!answer && answer.error().too_long) return {.status = 200, .error = answer.error().text, .too_big = true};
  if (!answer) return {.error = answer.error().text, .timed_out = answer.error().timed_out};
  const auto mime = net::find_header(answer->headers, "content-type");
  Download download{.mime = std::string(mime.value_or("")), .status = uint16_t(answer->status)};
  if (answer->status >= 400)
    download.error = fmt::format("the server answered {}", answer->status);
  else
    download.bytes = std::move(answer->body);
  return download;
}

}

struct Downloads::State {
  net::Queue<Work> posted;  // an empty one ends the thread
  net::HttpClient client{fmt::format("{}/{}", product::NAME, product::VERSION)};
  std::thread thread;

  // The thread's own:
  std::deque<Work> waiting;
  size_t running = 0;

  void start_waiting() {
    for (; !waiting.empty() && running < AT_ONCE; waiting.pop_front()) {
      ++running;
      waiting.front()();
    }
  }

  static net::Task<> run(State* state) {
    while (const Work work = co_await state->posted.pop()) work();
  }

  static net::Task<> load(State* state, std::string address, std::function<void(Download)> done) {
    using namespace std::chrono_literals;
    net::HttpRequest request{.url = std::move(address), .time_limit = 30s};
    auto answer = co_await state->client.send(std::move(request));
    done(to_download(std::move(answer)));
    --state->running;
    state->start_waiting();
  }
};

Downloads::Downloads() : state_(std::make_unique<State>()) {
  state_->thread = std::thread([state = state_.get()] { net::run_loop(State::run(state)); });
  pthread_setname_np(state_->thread.native_handle(), "talverno-images");
}

Downloads::~Downloads() {
  state_->posted.push({});
  state_->thread.join();
}

void Downloads::post(Work work) {
  state_->posted.push(std::move(work));
}

void Downloads::get(std::string address, std::function<void(Download)> done) {
  post([state = state_.get(), address = std::move(address), done = std::move(done)] {
    state->waiting.push_back([=] { net::spawn(State::load(state, address, done)); });
    state->start_waiting();
  });
}

}
