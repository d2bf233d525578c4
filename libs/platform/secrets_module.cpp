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

// libsecret's connection to the session bus, which by GLib's default ends the program when the bus goes.
struct SessionBus {
  SessionBus() {
    if (connection) g_dbus_connection_set_exit_on_close(connection, false);
  }
  ~SessionBus() { g_clear_object(&connection); }
  GDBusConnection* connection = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
};

Result<void, Refusal> store(const Entry& entry, const std::string& secret) {
  const std::string label = std::string(product::NAME) + ": " + entry.name;
  const SessionBus bus;
  Problem problem;
  if (secret_password_store_sync(&SCHEMA, SECRET_COLLECTION_DEFAULT, label.c_str(), secret.c_str(), nullptr,
                                 &problem.error, "service", product::SECRETS, "user", entry.name.c_str(), "server",
                                 entry.server.c_str(), nullptr))
    return {};
  const bool nobody_answers = g_error_matches(problem.error, G_DBUS_ERROR, G_DBUS_ERROR_SERVICE_UNKNOWN);
  return std::unexpected(Refusal{{problem.error ? problem.error->message : "the desktop refused it"},
                                 nobody_answers ? "gnome-keyring" : ""});
}

std::optional<std::string> look_up(const Entry& entry) {
  const SessionBus bus;
  Problem problem;
  const std::unique_ptr<char, decltype(&secret_password_free)> secret(
      secret_password_lookup_sync(&SCHEMA, nullptr, &problem.error, "service", product::SECRETS, "user",
                                  entry.name.c_str(), "server", entry.server.c_str(), nullptr),
      secret_password_free);
  return secret ? std::optional<std::string>(secret.get()) : std::nullopt;
}

std::vector<std::string> find_servers(const std::string& name) {
  const SessionBus bus;
  Problem problem;
  GList* const found =
      secret_password_search_sync(&SCHEMA, SecretSearchFlags(SECRET_SEARCH_ALL | SECRET_SEARCH_UNLOCK), nullptr,
                                  &problem.error, "service", product::SECRETS, "user", name.c_str(), nullptr);
  std::vector<std::string> servers;
  for (const GList* item = found; item; item = item->next) {
    GHashTable* const attributes = secret_retrievable_get_attributes(SECRET_RETRIEVABLE(item->data));
    if (const auto* server = static_cast<const char*>(g_hash_table_lookup(attributes, "server")))
      servers.emplace_back(server);
    g_hash_table_unref(attributes);
  }
  g_list_free_full(found, g_object_unref);
  return servers;
}

void clear(const std::string& name, const std::optional<std::string>& server) {
  const SessionBus bus;
  Problem problem;  // nothing can be done about it, and nothing was there or the desktop is gone
  secret_password_clear_sync(&SCHEMA, nullptr, &problem.error, "service", product::SECRETS, "user", name.c_str(),
                             server ? "server" : nullptr, server ? server->c_str() : nullptr, nullptr);
}

}
}

extern "C" [[gnu::visibility("default")]] const secret_store::SecretsModule talverno_secrets;

const secret_store::SecretsModule talverno_secrets{secret_store::store, secret_store::look_up,
                                                   secret_store::find_servers, secret_store::clear};
