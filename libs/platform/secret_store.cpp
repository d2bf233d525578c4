#include "platform/secret_store.h"

#include <deque>
#include <future>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

#include <pthread.h>

#include "base/module.h"
#include "platform/secrets_module.h"

namespace secret_store {
namespace {

// Loaded by the first question, off the interface thread.
const Result<const SecretsModule*>& desktop() {
  static const auto& module = *new auto(base::load_module<SecretsModule>("secrets"));
  return module;
}

// Asks the desktop one thing after the other: a login that was forgotten must not come back.
class Desk {
 public:
  void ask(std::function<void()> question) {
    const std::scoped_lock held(lock_);
    questions_.push_back(std::move(question));
    if (!std::exchange(is_busy_, true)) std::thread([this] { work(); }).detach();
  }

  // What the desktop hasn't taken, or not yet.
  void remember(const Entry& entry, const std::string& secret) {
    const std::scoped_lock held(lock_);
    secrets_[entry.name][entry.server] = secret;
  }
  std::optional<std::string> remembered(const Entry& entry) {
    const std::scoped_lock held(lock_);
    const auto& servers = secrets_[entry.name];
    const auto known = servers.find(entry.server);
    return known == servers.end() ? std::nullopt : std::optional(known->second);
  }
  std::vector<std::string> remembered_servers(const std::string& name) {
    const std::scoped_lock held(lock_);
    std::vector<std::string> servers;
    for (const auto& [server, secret] : secrets_[name]) servers.push_back(server);
    return servers;
  }
  void release(const Entry& entry, const std::string& secret) {
    const std::scoped_lock held(lock_);
    auto& servers = secrets_[entry.name];
    if (const auto known = servers.find(entry.server); known != servers.end() && known->second == secret)
      servers.erase(known);
  }
  void drop(const Entry& entry) {
    const std::scoped_lock held(lock_);
    secrets_[entry.name].erase(entry.server);
  }
  void drop_everywhere(const std::string& name) {
    const std::scoped_lock held(lock_);
    secrets_.erase(name);
  }

 private:
  void work() {
    pthread_setname_np(pthread_self(), "talverno-keys");
    while (const std::function<void()> question = next()) question();
  }
  std::function<void()> next() {
    const std::scoped_lock held(lock_);
    if (questions_.empty()) {
      is_busy_ = false;
      return {};
    }
    auto question = std::move(questions_.front());
    questions_.pop_front();
    return question;
  }

  std::mutex lock_;
  std::deque<std::function<void()>> questions_;
  bool is_busy_ = false;
  std::map<std::string, std::map<std::string, std::string>> secrets_;  // by name, then server
};

// Outlives the program's end, where a question may still be open.
Desk& desk() {
  static Desk& desk = *new Desk;
  return desk;
}

}

void keep(const Entry& entry, const std::string& secret, Answer answer) {
  desk().remember(entry, secret);
  desk().ask([=] {
    const auto secrets = desktop();
    const Result<void, Refusal> kept =
        secrets ? (*secrets)->store(entry, secret) : std::unexpected(Refusal{secrets.error()});
    if (kept) desk().release(entry, secret);
    if (answer) answer(kept);
  });
}

void forget(const Entry& entry) {
  desk().drop(entry);
  desk().ask([=] {
    if (const auto secrets = desktop()) (*secrets)->clear(entry.name, entry.server);  // else nothing was ever kept
  });
}

void forget_everywhere(const std::string& name) {
  desk().drop_everywhere(name);
  desk().ask([=] {
    if (const auto secrets = desktop()) (*secrets)->clear(name, {});
  });
}

std::optional<std::string> find(const Entry& entry) {
  if (auto secret = desk().remembered(entry)) return secret;
  std::promise<std::optional<std::string>> found;
  desk().ask([&] {
    const auto secrets = desktop();
    found.set_value(secrets ? (*secrets)->look_up(entry) : std::nullopt);
  });
  return found.get_future().get();
}

std::vector<std::string> servers(const std::string& name) {
  std::promise<std::vector<std::string>> kept;
  desk().ask([&] {
    const auto secrets = desktop();
    kept.set_value(secrets ? (*secrets)->servers(name) : std::vector<std::string>());
  });
  std::vector<std::string> all = kept.get_future().get();
  for (std::string& server : desk().remembered_servers(name)) all.push_back(std::move(server));
  return all;
}

void wait_until_done() {
  std::promise<void> done;
  desk().ask([&] { done.set_value(); });
  done.get_future().wait();
}

}
