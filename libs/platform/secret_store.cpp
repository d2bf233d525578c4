#include "platform/secret_store.h"

#include <chrono>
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

// Loaded for the first question, not on the interface thread.
const Result<const SecretsModule*>& desktop() {
  static const auto& module = *new auto(base::load_module<SecretsModule>("secrets"));
  return module;
}

// Asks the desktop one question after the other. Otherwise a login that was forgotten might come back.
class Desk {
 public:
  void ask(std::function<void()> question) {
    const std::scoped_lock held(lock_);
    questions_.push_back(std::move(question));
    if (!std::exchange(is_busy_, true)) std::thread([this] { work(); }).detach();
  }

  // Keeps a secret that the desktop hasn't taken, or not yet.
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

// Never destroyed, since a question may still be open when the program ends.
Desk& desk() {
  static Desk& desk = *new Desk;
  return desk;
}

// Waits for the answer, and for those to all earlier questions.
template <class T> T ask_desktop(const std::function<T(const SecretsModule&)>& question, T without_desktop) {
  std::promise<T> answer;
  desk().ask([&] {
    const auto secrets = desktop();
    answer.set_value(secrets ? question(**secrets) : std::move(without_desktop));
  });
  return answer.get_future().get();
}

// Whether all secrets could be forgotten. Only for the thread that asks the desktop.
Result<void, WhyMissing>& outcome() {
  static Result<void, WhyMissing> outcome;
  return outcome;
}

// Offers a secret to the desktop. A locked keyring may be unlocked later, so a refused secret is offered again and
// again, without asking the user.
void offer(const Entry& entry, const std::string& secret, const Answer& answer, Ask ask) {
  constexpr std::chrono::seconds PAUSE{4};
  desk().ask([=] {
    if (ask == Ask::Nobody && desk().remembered(entry) != secret) return;  // forgotten or replaced meanwhile
    const auto secrets = desktop();
    const Result<void, Refusal> kept =
        secrets ? (*secrets)->store(entry, secret, ask) : std::unexpected(Refusal{secrets.error(), {}, true});
    if (kept) desk().release(entry, secret);
    if (answer && (kept || ask == Ask::User)) answer(kept);
    if (kept || kept.error().is_final) return;
    std::thread([=] {
      std::this_thread::sleep_for(PAUSE);
      offer(entry, secret, answer, Ask::Nobody);
    }).detach();
  });
}

void clear(const std::string& name, const std::optional<std::string>& server) {
  desk().ask([=] {
    const auto secrets = desktop();
    if (!secrets) return;  // nothing was ever kept
    if (const auto cleared = (*secrets)->clear(name, server); !cleared) outcome() = cleared;
  });
}

}

void keep(const Entry& entry, const std::string& secret, const Answer& answer) {
  desk().remember(entry, secret);
  offer(entry, secret, answer, Ask::User);
}

void forget(const Entry& entry) {
  desk().drop(entry);
  clear(entry.name, entry.server);
}

void forget_everywhere(const std::string& name) {
  desk().drop_everywhere(name);
  clear(name, {});
}

Result<std::string, WhyMissing> find(const Entry& entry, Ask ask) {
  if (auto secret = desk().remembered(entry)) return *std::move(secret);
  return ask_desktop<Result<std::string, WhyMissing>>(
      [&](const SecretsModule& secrets) { return secrets.look_up(entry, ask); }, std::unexpected(WhyMissing::NoBus));
}

std::vector<std::string> servers(const std::string& name) {
  auto all =
      ask_desktop<std::vector<std::string>>([&](const SecretsModule& secrets) { return secrets.servers(name); }, {});
  for (std::string& server : desk().remembered_servers(name)) all.push_back(std::move(server));
  return all;
}

Result<void, WhyMissing> wait_until_done() {
  return ask_desktop<Result<void, WhyMissing>>([](const SecretsModule&) { return std::exchange(outcome(), {}); }, {});
}

Result<std::string, WhyMissing> find_key(const Entry& entry, const std::string& fresh, Ask ask) {
  const auto find_or_keep = [&](const SecretsModule& secrets) -> Result<std::string, WhyMissing> {
    auto known = secrets.look_up(entry, ask);
    if (known || known.error() != WhyMissing::None) return known;
    if (!secrets.store(entry, fresh, Ask::Nobody)) return std::unexpected(WhyMissing::Refused);
    return fresh;
  };
  return ask_desktop<Result<std::string, WhyMissing>>(find_or_keep, std::unexpected(WhyMissing::NoBus));
}

}
