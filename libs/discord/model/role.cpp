/*
 * Ties a role's JSON keys to its members by a table, where "tags" has its own reader that keeps a
 * single fact from it.
 */
#include "discord/model/role.h"

#include "base/json/record.h"

namespace discord::model {
namespace {

bool read_tags(json::Reader& reader, Role& role) {
  // Looks inside with a copy, so the original still stands before the tags and skip() passes them
  // whole. The key's presence decides, even if its value is null.
  json::Reader tags = reader;
  role.premium_subscriber = tags.next() == json::Kind::Object && tags.enter("premium_subscriber");
  reader.skip();
  return !reader.failed();
}

constexpr json::Fields role_fields{
    json::field<&Role::id>("id"),
    json::field<&Role::name>("name"),
    json::field<&Role::color>("color"),
    json::field<&Role::position>("position"),
    json::field<&Role::permissions>("permissions"),
    json::nullable<&Role::icon>("icon"),
    json::nullable<&Role::unicode_emoji>("unicode_emoji"),
    json::field<&Role::hoist>("hoist"),
    json::field<&Role::managed>("managed"),
    json::field<&Role::mentionable>("mentionable"),
    json::Field<Role>{"tags", read_tags, nullptr},
};

}

const json::Table Role::table = json::table<role_fields>;

}
