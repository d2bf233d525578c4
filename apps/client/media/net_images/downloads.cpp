#include "media/net_images/downloads.h"

#include <algorithm>
#include <deque>
#include <limits>
#include <mutex>
#include <string_view>
#include <thread>
#include <unordered_map>
#include <utility>

#include <curl/curl.h>
#include <fmt/format.h>
#include <pthread.h>

#include "platform/product.h"

namespace net_images {
namespace {

constexpr size_t AT_ONCE = 12;
constexpr curl_off_t MOST_BYTES = 64 << 20;

struct Transfer {
  std::string address;
  std::function<void(Download)> done;
  CURL* handle = nullptr;
  Download result;

  // What a server announces is only believed up to the limit.
  static size_t take(const char* bytes, size_t, size_t count, Transfer* transfer) {
    std::string& all = transfer->result.bytes;
    if (all.empty()) {
      curl_off_t announced = 0;
      curl_easy_getinfo(transfer->handle, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &announced);
      all.reserve(size_t(std::clamp<curl_off_t>(announced, 0, MOST_BYTES)));
    }
    transfer->result.too_big = all.size() + count > size_t(MOST_BYTES);
    if (transfer->result.too_big) return 0;
    all.append(bytes, count);
    return count;
  }

  Transfer(std::string from, std::function<void(Download)> then) : address(std::move(from)), done(std::move(then)) {}
  Transfer(const Transfer&) = delete;
  ~Transfer() { curl_easy_cleanup(handle); }

  CURL* open() {
    handle = curl_easy_init();
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(handle, option, value); };
    set(CURLOPT_URL, address.c_str());
    set(CURLOPT_USERAGENT, fmt::format("{}/{}", product::NAME, product::VERSION).c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_REDIR_PROTOCOLS_STR, "https");
    set(CURLOPT_MAXREDIRS, 10L);
    set(CURLOPT_TIMEOUT, 30L);
    set(CURLOPT_FAILONERROR, 1L);
    set(CURLOPT_MAXFILESIZE_LARGE, MOST_BYTES);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_WRITEFUNCTION, take);
    set(CURLOPT_WRITEDATA, this);
    set(CURLOPT_PRIVATE, this);
    return handle;
  }

  void finish(CURLcode code) {
    long status = 0;
    curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
    const char* mime = nullptr;
    curl_easy_getinfo(handle, CURLINFO_CONTENT_TYPE, &mime);
    result.status = uint16_t(status);
    if (mime) result.mime = mime;
    result.too_big |= code == CURLE_FILESIZE_EXCEEDED;
    result.timed_out = code == CURLE_OPERATION_TIMEDOUT;
    if (code == CURLE_HTTP_RETURNED_ERROR)
      result.error = fmt::format("the server answered {}", status);
    else if (code != CURLE_OK)
      result.error = curl_easy_strerror(code);
    done(std::move(result));
  }
};

}

struct Downloads::State {
  CURLM* multi = nullptr;
  std::mutex mutex;
  std::deque<std::function<void()>> posted;
  bool stopped = false;

  // The thread's own:
  std::deque<std::unique_ptr<Transfer>> waiting;
  std::unordered_map<CURL*, std::unique_ptr<Transfer>> running;
  std::thread thread;

  bool run_posted() {
    std::deque<std::function<void()>> work;
    {
      const std::lock_guard lock(mutex);
      if (stopped) return false;
      work.swap(posted);
    }
    for (auto& each : work) each();
    return true;
  }

  void start_waiting() {
    for (; !waiting.empty() && running.size() < AT_ONCE; waiting.pop_front()) {
      CURL* handle = waiting.front()->open();
      running[handle] = std::move(waiting.front());
      curl_multi_add_handle(multi, handle);
    }
  }

  void finish_done() {
    int left = 0;
    while (const CURLMsg* message = curl_multi_info_read(multi, &left)) {
      if (message->msg != CURLMSG_DONE) continue;
      const CURLcode code = message->data.result;
      const auto transfer = std::move(running.extract(message->easy_handle).mapped());
      curl_multi_remove_handle(multi, transfer->handle);
      transfer->finish(code);
    }
  }

  void run() {
    while (run_posted()) {
      start_waiting();
      int active = 0;
      curl_multi_perform(multi, &active);
      finish_done();
      if (waiting.empty() || running.size() == AT_ONCE)
        curl_multi_poll(multi, nullptr, 0, std::numeric_limits<int>::max(), nullptr);
    }
  }
};

Downloads::Downloads() : state_(std::make_unique<State>()) {
  curl_global_init(CURL_GLOBAL_DEFAULT);
  state_->multi = curl_multi_init();
  curl_multi_setopt(state_->multi, CURLMOPT_MAXCONNECTS, long(AT_ONCE));
  state_->thread = std::thread([state = state_.get()] { state->run(); });
  pthread_setname_np(state_->thread.native_handle(), "talverno-images");
}

Downloads::~Downloads() {
  {
    const std::lock_guard lock(state_->mutex);
    state_->stopped = true;
  }
  curl_multi_wakeup(state_->multi);
  state_->thread.join();
  for (const auto& [handle, transfer] : state_->running) curl_multi_remove_handle(state_->multi, handle);
  state_->running.clear();
  curl_multi_cleanup(state_->multi);
}

void Downloads::post(std::function<void()> work) {
  {
    const std::lock_guard lock(state_->mutex);
    state_->posted.push_back(std::move(work));
  }
  curl_multi_wakeup(state_->multi);
}

void Downloads::get(std::string address, std::function<void(Download)> done) {
  post([state = state_.get(), address = std::move(address), done = std::move(done)]() mutable {
    state->waiting.push_back(std::make_unique<Transfer>(std::move(address), std::move(done)));
  });
}

}
