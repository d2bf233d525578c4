#include "platform/secret_store.h"

#include <deque>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>

#include <libsecret/secret.h>
#include <pthread.h>

#include "platform/product.h"

namespace secret_store {
namespace {

const SecretSchema SCHEMA{product::SECRETS,
                          SECRET_SCHEMA_NONE,
                          {{"service", SECRET_SCHEMA_ATTRIBUTE_STRING},
                           {"user", SECRET_SCHEMA_ATTRIBUTE_STRING},
                           {"server", SECRET_SCHEMA_ATTRIBUTE_STRING},
                           {}},
                          0,
                          {},
                          {},
                          {},
                          {},
                          {},
                          {},
                          {}};

struct Problem {
  ~Problem() { g_clear_error(&error); }
  GError* error = nullptr;
};

Result<void> store(const Entry& entry, const std::string& secret) {
  const std::string label = std::string(product::NAME) + ": " + entry.name;
  Problem problem;
  if (secret_password_store_sync(&SCHEMA, SECRET_COLLECTION_DEFAULT, label.c_str(), secret.c_str(), nullptr,
                                 &problem.error, "service", product::SECRETS, "user", entry.name.c_str(), "server",
                                 entry.server.c_str(), nullptr))
    return {};
  return std::unexpected(base::Error{problem.error ? problem.error->message : "the desktop refused it"});
}

std::optional<std::string> look_up(const Entry& entry) {
  Problem problem;
  const std::unique_ptr<char, decltype(&secret_password_free)> secret(
      secret_password_lookup_sync(&SCHEMA, nullptr, &problem.error, "service", product::SECRETS, "user",
                                  entry.name.c_str(), "server", entry.server.c_str(), nullptr),
      secret_password_free);
  return secret ? std::optional<std::string>(secret.get()) : std::nullopt;
}

void clear(const std::string& name) {
  Problem problem;  // nothing can be done about it, and nothing was there or the desktop is gone
  secret_password_clear_sync(&SCHEMA, nullptr, &problem.error, "service", product::SECRETS, "user", name.c_str(),
                             nullptr);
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
  void release(const Entry& entry, const std::string& secret) {
    const std::scoped_lock held(lock_);
    auto& servers = secrets_[entry.name];
    if (const auto known = servers.find(entry.server); known != servers.end() && known->second == secret)
      servers.erase(known);
  }
  void drop(const std::string& name) {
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
    const Result<void> kept = store(entry, secret);
    if (kept) desk().release(entry, secret);
    if (answer) answer(kept);
  });
}

void forget(const std::string& name) {
  desk().drop(name);
  desk().ask([=] { clear(name); });
}

std::optional<std::string> find(const Entry& entry) {
  if (auto secret = desk().remembered(entry)) return secret;
  std::promise<std::optional<std::string>> found;
  desk().ask([&] { found.set_value(look_up(entry)); });
  return found.get_future().get();
}

}
