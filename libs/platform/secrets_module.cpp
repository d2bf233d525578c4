#include "platform/secrets_module.h"

#include <memory>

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

}
}

extern "C" [[gnu::visibility("default")]] const secret_store::SecretsModule talverno_secrets;

const secret_store::SecretsModule talverno_secrets{secret_store::store, secret_store::look_up, secret_store::clear};
