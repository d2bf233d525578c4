#include "discord/model/permissions.h"

#include "base/json/record.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

// 1 or "member"; the service has sent both.
bool read_type(json::Reader& reader, PermissionOverwrite& overwrite) {
  const json::Value type = reader.value();
  overwrite.for_member = taken<uint64_t>(type) == 1 || type.text() == "member";
  return !reader.failed();
}

void write_type(json::Writer& writer, const PermissionOverwrite& overwrite) {
  json::write(writer, int(overwrite.for_member));
}

constexpr json::Fields overwrite_fields{
    json::field<&PermissionOverwrite::id>("id"),
    json::Field<PermissionOverwrite>{"type", read_type, write_type},
    json::field<&PermissionOverwrite::allow>("allow"),
    json::field<&PermissionOverwrite::deny>("deny"),
};

}

bool read(json::Reader& reader, Permissions& permissions) {
  if (reader.digits(permissions.bits)) return true;
  std::string_view text;
  if (!reader.text(text)) return false;
  permissions.bits = id_from(text).value_or(Snowflake{}).value;
  return true;
}

void write(json::Writer& writer, const Permissions& permissions) {
  write(writer, Snowflake{permissions.bits});
}

const json::Table PermissionOverwrite::table = json::table<overwrite_fields>;

}
