#include "platform/secrets_module.h"

#include <chrono>
#include <memory>
#include <set>
#include <utility>

#include <libsecret/secret.h>

#include "platform/product.h"

namespace secret_store {
namespace {

// Locked secrets don't reveal the name of their schema, so a search for that name wouldn't find them.
const SecretSchema SCHEMA{product::SECRETS,
                          SECRET_SCHEMA_DONT_MATCH_NAME,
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

// libsecret's connection to the session bus. It is kept as long as the bus runs, since KeePassXC's user grants access
// to a single connection.
struct SessionBus {
  SessionBus() {
    if (connection && g_dbus_connection_is_closed(connection)) {
      free_listeners();
      g_clear_object(&connection);
    }
    if (!connection) connection = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (connection) g_dbus_connection_set_exit_on_close(connection, false);  // else this program would end with the bus
  }
  // Disconnects each time. Otherwise a restarted keyring would never be found, since libsecret notices it only in an
  // event loop of GLib.
  ~SessionBus() {
    secret_service_disconnect();
    free_listeners();
  }
  static void free_listeners() {
    while (g_main_context_pending(nullptr)) g_main_context_iteration(nullptr, false);
  }
  static inline GDBusConnection* connection = nullptr;
};

bool nobody_answers(const GError* problem) {
  return g_error_matches(problem, G_DBUS_ERROR, G_DBUS_ERROR_SERVICE_UNKNOWN) ||
         g_error_matches(problem, G_DBUS_ERROR, G_DBUS_ERROR_SPAWN_CHILD_EXITED);
}

bool is_keyring_running(const SessionBus& bus) {
  const std::unique_ptr<GVariant, decltype(&g_variant_unref)> answer(
      g_dbus_connection_call_sync(bus.connection, "org.freedesktop.DBus", "/org/freedesktop/DBus",
                                  "org.freedesktop.DBus", "NameHasOwner",
                                  g_variant_new("(s)", "org.freedesktop.secrets"), G_VARIANT_TYPE("(b)"),
                                  G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr),
      g_variant_unref);
  gboolean runs = false;
  if (answer) g_variant_get(answer.get(), "(b)", &runs);
  return runs;
}

// Calling a keyring makes the bus start it. One that can't run would be started again every few seconds. So after the
// first call, look-ups that aren't worth a question only go to a keyring that already runs.
bool may_call(const SessionBus& bus, Ask ask) {
  static bool was_called = false;
  return bus.connection && (ask == Ask::User || !std::exchange(was_called, true) || is_keyring_running(bus));
}

// The state of the collection for new secrets. Hidden: it is locked, and doesn't even reveal which secrets it has.
enum class Collection : uint8_t { Open, Locked, Hidden };

Collection look_at_collection(const SessionBus& bus) {
  if (!bus.connection || !is_keyring_running(bus)) return Collection::Locked;
  SecretService* service = secret_service_get_sync(SECRET_SERVICE_NONE, nullptr, nullptr);
  SecretCollection* collection = service ? secret_collection_for_alias_sync(service, SECRET_COLLECTION_DEFAULT,
                                                                            SECRET_COLLECTION_NONE, nullptr, nullptr)
                                         : nullptr;
  GVariant* items = collection ? g_dbus_proxy_get_cached_property(G_DBUS_PROXY(collection), "Items") : nullptr;
  const bool is_open = collection && !secret_collection_get_locked(collection);
  const bool is_hidden = items && g_variant_n_children(items) == 0;
  g_clear_pointer(&items, g_variant_unref);
  g_clear_object(&collection);
  g_clear_object(&service);
  return is_open ? Collection::Open : is_hidden ? Collection::Hidden : Collection::Locked;
}

using Items = std::unique_ptr<GList, decltype([](GList* items) { g_list_free_full(items, g_object_unref); })>;

// Finds items together with their secrets, or fails. Without a server, it finds those for every server.
Result<Items, WhyMissing> find_items(const SessionBus& bus, const std::string& name,
                                     const std::optional<std::string>& server, Ask ask) {
  if (!may_call(bus, ask)) return std::unexpected(WhyMissing::NoBus);
  const std::unique_ptr<GHashTable, decltype(&g_hash_table_unref)> attributes(
      secret_attributes_build(&SCHEMA, "service", product::SECRETS, "user", name.c_str(), server ? "server" : nullptr,
                              server ? server->c_str() : nullptr, nullptr),
      g_hash_table_unref);
  const Collection collection = look_at_collection(bus);
  // A user who has just refused isn't asked again for the next secret.
  static std::chrono::steady_clock::time_point declined;
  static std::set<std::string> asked_for;
  const bool is_first = ask != Ask::Nobody && collection == Collection::Open && asked_for.insert(name).second;
  const bool has_declined = std::chrono::steady_clock::now() - declined < std::chrono::seconds(5);
  const bool asks = ask == Ask::User ? !has_declined : ask == Ask::Access && is_first;
  // KeePassXC would ask for the password at every search.
  if (!asks && collection == Collection::Hidden) return std::unexpected(WhyMissing::Locked);
  const int flags = SECRET_SEARCH_ALL | SECRET_SEARCH_LOAD_SECRETS | (asks ? SECRET_SEARCH_UNLOCK : 0);
  Problem problem;
  Items items(secret_service_search_sync(nullptr, &SCHEMA, attributes.get(), SecretSearchFlags(flags), nullptr,
                                         &problem.error));
  if (problem.error) return std::unexpected(nobody_answers(problem.error) ? WhyMissing::NoBus : WhyMissing::Refused);
  bool is_locked = !items && look_at_collection(bus) == Collection::Hidden;
  for (const GList* item = items.get(); item; item = item->next) {
    SecretValue* secret = secret_item_get_secret(SECRET_ITEM(item->data));
    is_locked |= !secret;
    g_clear_pointer(&secret, secret_value_unref);
  }
  if (!is_locked) return items;
  if (asks) declined = std::chrono::steady_clock::now();
  return std::unexpected(WhyMissing::Locked);
}

Result<void, Refusal> store(const Entry& entry, const std::string& secret, Ask ask) {
  const std::string label = std::string(product::NAME) + ": " + entry.name;
  const SessionBus bus;
  Problem problem;
  if (ask == Ask::Nobody && !(may_call(bus, ask) && look_at_collection(bus) == Collection::Open))
    return std::unexpected(Refusal{{"it is locked"}});
  if (secret_password_store_sync(&SCHEMA, SECRET_COLLECTION_DEFAULT, label.c_str(), secret.c_str(), nullptr,
                                 &problem.error, "service", product::SECRETS, "user", entry.name.c_str(), "server",
                                 entry.server.c_str(), nullptr))
    return {};
  const bool is_missing = nobody_answers(problem.error);
  return std::unexpected(Refusal{{problem.error ? problem.error->message : "the desktop refused it"},
                                 is_missing ? "gnome-keyring" : "",
                                 !is_missing && look_at_collection(bus) == Collection::Open});
}

Result<std::string, WhyMissing> look_up(const Entry& entry, Ask ask) {
  const SessionBus bus;
  const auto items = find_items(bus, entry.name, entry.server, ask);
  if (!items) return std::unexpected(items.error());
  if (!*items) return std::unexpected(WhyMissing::None);
  SecretValue* const secret = secret_item_get_secret(SECRET_ITEM((*items)->data));
  const char* const text = secret_value_get_text(secret);  // null: another program has stored something else there
  Result<std::string, WhyMissing> found = std::unexpected(WhyMissing::Refused);
  if (text) found = text;
  secret_value_unref(secret);
  return found;
}

std::vector<std::string> find_servers(const std::string& name) {
  const SessionBus bus;
  const auto items = find_items(bus, name, {}, Ask::User);
  std::vector<std::string> servers;
  for (const GList* item = items ? items->get() : nullptr; item; item = item->next) {
    GHashTable* const attributes = secret_item_get_attributes(SECRET_ITEM(item->data));
    if (const auto* server = static_cast<const char*>(g_hash_table_lookup(attributes, "server")))
      servers.emplace_back(server);
    g_hash_table_unref(attributes);
  }
  return servers;
}

Result<void, WhyMissing> clear(const std::string& name, const std::optional<std::string>& server) {
  const SessionBus bus;
  const auto items = find_items(bus, name, server, Ask::User);
  if (!items) return std::unexpected(items.error());
  for (const GList* item = items->get(); item; item = item->next)
    if (!secret_item_delete_sync(SECRET_ITEM(item->data), nullptr, nullptr))
      return std::unexpected(WhyMissing::Refused);
  return {};
}

}
}

extern "C" [[gnu::visibility("default")]] const secret_store::SecretsModule talverno_secrets;

const secret_store::SecretsModule talverno_secrets{secret_store::store, secret_store::look_up,
                                                   secret_store::find_servers, secret_store::clear};
