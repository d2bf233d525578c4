#include "base/text/encodings.h"
#include "discord/settings_proto/fields.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

void tell_clients(Call& call, int type, const json::Value& proto) {
  const json::Value record = json::object({{"type", type}, {"proto", proto}});
  call.world.tell(call.me->id, "USER_SETTINGS_PROTO_UPDATE", json::object({{"settings", record}, {"partial", true}}));
}

settings_proto::Fields read_fields(std::string_view base64) {
  return settings_proto::parse_base64(base64).value_or(settings_proto::Fields());
}

std::string with_version(settings_proto::Fields record, uint64_t version) {
  constexpr uint32_t VERSIONS = 1, DATA_VERSION = 3;
  std::string versions, field;
  settings_proto::append_number(versions, DATA_VERSION, version);
  settings_proto::append_bytes(field, VERSIONS, versions);
  record[VERSIONS] = field;
  return text::base64(settings_proto::encode_fields(record));
}

Answer settings(Call& call) {
  return ok(json::object({{"settings", call.me->settings[int(call.id(0).value)]}}));
}

Answer change_settings(Call& call) {
  const int type = int(call.id(0).value);
  uint64_t& version = call.me->settings_version[type];
  std::string& kept = call.me->settings[type];
  const auto required = call.body["required_data_version"].integer();
  if (required && *required < version) return ok(json::object({{"settings", kept}, {"out_of_date", true}}));
  ++version;
  kept =
      with_version(settings_proto::merge_fields(read_fields(kept), read_fields(call.body["settings"].text())), version);
  tell_clients(call, type, call.body["settings"]);
  return ok(json::object({{"settings", kept}, {"out_of_date", false}}));
}

json::Value& kept_as_json(Call& call) {
  return call.me->documents.try_emplace("settings", json::object({})).first->second;
}

Answer plain_settings(Call& call) {
  return ok(kept_as_json(call));
}

// On the real service, the settings record contains these settings, too. Here it doesn't.
Answer change_plain_settings(Call& call) {
  json::Value& kept = kept_as_json(call);
  kept = merged(kept, call.body);
  tell_clients(call, 1, "");
  return ok(kept);
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/users/@me/settings", plain_settings},
    {"PATCH", "/users/@me/settings", change_plain_settings},
    {"GET", "/users/@me/settings-proto/:", settings},
    {"PATCH", "/users/@me/settings-proto/:", change_settings},
};
// clang-format on

}

extern const Subject USER_SETTINGS{.routes = ROUTES};

}
