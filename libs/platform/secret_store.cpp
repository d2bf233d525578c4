#include "platform/secret_store.h"

#include <map>
#include <memory>
#include <mutex>

#include <libsecret/secret.h>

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

// What the desktop wouldn't take: name, then server.
std::mutex lock;
std::map<std::string, std::map<std::string, std::string>>& for_this_run() {
  static std::map<std::string, std::map<std::string, std::string>> secrets;
  return secrets;
}

struct Problem {
  ~Problem() { g_clear_error(&error); }
  GError* error = nullptr;
};

}

Result<void> keep(const Entry& entry, std::string_view secret) {
  const std::string text(secret), label = std::string(product::NAME) + ": " + entry.name;
  Problem problem;
  const bool kept = secret_password_store_sync(&SCHEMA, SECRET_COLLECTION_DEFAULT, label.c_str(), text.c_str(), nullptr,
                                               &problem.error, "service", product::SECRETS, "user", entry.name.c_str(),
                                               "server", entry.server.c_str(), nullptr);
  const std::scoped_lock held(lock);
  if (kept) {
    for_this_run()[entry.name].erase(entry.server);
    return {};
  }
  for_this_run()[entry.name][entry.server] = text;
  return std::unexpected(base::Error{problem.error ? problem.error->message : "the desktop refused it"});
}

std::optional<std::string> find(const Entry& entry) {
  {
    const std::scoped_lock held(lock);
    const auto& servers = for_this_run()[entry.name];
    if (const auto known = servers.find(entry.server); known != servers.end()) return known->second;
  }
  Problem problem;
  const std::unique_ptr<char, decltype(&secret_password_free)> secret(
      secret_password_lookup_sync(&SCHEMA, nullptr, &problem.error, "service", product::SECRETS, "user",
                                  entry.name.c_str(), "server", entry.server.c_str(), nullptr),
      secret_password_free);
  return secret ? std::optional<std::string>(secret.get()) : std::nullopt;
}

void forget(const std::string& name) {
  {
    const std::scoped_lock held(lock);
    for_this_run().erase(name);
  }
  Problem problem;  // nothing can be done about it, and nothing was there or the desktop is gone
  secret_password_clear_sync(&SCHEMA, nullptr, &problem.error, "service", product::SECRETS, "user", name.c_str(),
                             nullptr);
}

}
