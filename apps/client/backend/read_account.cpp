#include "backend/read_account.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <future>
#include <mutex>
#include <thread>

#include <pthread.h>

#include "base/json/reader.h"
#include "discord/settings_proto/settings.h"
#include "platform/process_memory.h"
#include "store/apply_ready.h"

namespace backend {
namespace {

using store::Store;

// Reads accounts and deletes them again. The allocator gives memory back only through the thread that asked for it, so
// that thread must still run then.
class AccountThread {
 public:
  static AccountThread& get() {
    static auto& thread = *new AccountThread;  // accounts may outlast main
    return thread;
  }

  std::shared_ptr<Store> read(json::Reader& ready) {
    const auto read = std::make_shared<std::promise<Store*>>();
    post([read, &ready] { read->set_value(new Store(store::read_ready(ready))); });
    const auto let_go = [this](Store* old) {
      post([old] {
        delete old;
        process_memory::request_trim();
        process_memory::collect_thread_heap();
      });
    };
    return {read->get_future().get(), let_go};
  }

 private:
  AccountThread() { std::thread(&AccountThread::run, this).detach(); }

  void post(std::function<void()> work) {
    const std::lock_guard lock(lock_);
    waiting_.push_back(std::move(work));
    woken_.notify_one();
  }

  void run() {
    pthread_setname_np(pthread_self(), "talverno-ready");
    while (true) {
      std::unique_lock lock(lock_);
      woken_.wait(lock, [&] { return !waiting_.empty(); });
      const auto work = std::move(waiting_.front());
      waiting_.pop_front();
      lock.unlock();
      work();
    }
  }

  std::mutex lock_;
  std::condition_variable woken_;
  std::deque<std::function<void()>> waiting_;
};

}

events::Ready read_ready(std::string_view ready) {
  json::Reader reader = json::lenient(ready);
  return {AccountThread::get().read(reader)};
}

events::Snapshot read_snapshot(std::string_view ready) {
  if (ready.empty()) return {};
  json::Reader reader = json::lenient(ready);
  const auto packed = reader.get<json::Value>("user_settings_proto");
  auto settings = discord::settings_proto::decode_user_settings_base64(packed.text());
  if (settings && settings->fields.empty()) settings.reset();
  return {.account = AccountThread::get().read(reader), .settings = std::move(settings)};
}

}
