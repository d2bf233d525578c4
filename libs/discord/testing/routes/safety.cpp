/*
 * Serves a guild's screening form and its two-factor level, and changes them in the guild's own
 * state. The form is a document beside the guild record, but whether it is in force is a feature
 * inside that record, so changing the form touches both places. Each change ends with an audit
 * entry built from the state before and after it, and then with the news that the guild has
 * changed.
 */
#include <algorithm>

#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "discord/testing/routes.h"

// The rules for joining a guild and for moderating it: the screening form and the two-factor requirement.
namespace discord::testing {
namespace {

using json::object, json::Value;

constexpr int AUDIT_GUILD_UPDATE = 1;
constexpr char FORM[] = "member_verification", GATE[] = "MEMBER_VERIFICATION_GATE_ENABLED";

// Rebuilds the list without the name before adding it back, so a feature is never listed twice and
// turning off an absent one changes nothing.
void set_feature(Guild& guild, std::string_view name, bool is_on) {
  Value features = json::list();
  for (const Value& feature : guild.record["features"].items())
    if (feature.text() != name) features.push(feature);
  if (is_on) features.push(name);
  guild.record.set("features", std::move(features));
}

Answer get_form(Call& call) {
  const Guild& guild = call.guild();
  const auto form = guild.documents.find(FORM);
  return form == guild.documents.end() ? error(404, "Unknown Guild Member Verification Form", 10068) : ok(form->second);
}

Answer change_form(Call& call) {
  Guild& guild = call.guild(model::MANAGE_GUILD);
  // Keeps a form that is already stored; get_form answers 404 until there is one.
  Value& form = guild.documents.try_emplace(FORM, object({{"description", nullptr}})).first->second;
  // Runs once before and once after the change, since the audit entry needs both states and the
  // two values live in different places.
  const auto state = [&] {
    return object({{"features", guild.record["features"]}, {"form_fields", form["form_fields"]}});
  };
  const Value before = state();
  form = merged(form, only(call.body, {"form_fields", "description"}));
  form.set("version", timestamp());

  const Value& enabled = call.body["enabled"];
  // Without "enabled" the gate stays as it is, so editing only the questions doesn't switch it.
  const bool is_enabled =
      enabled.is_null() ? std::ranges::count(guild.record["features"].items(), Value(GATE)) > 0 : enabled.boolean();
  // Terms alone need no approval by hand. One field of another type does, but only while the gate
  // is on.
  const auto is_question = [](const Value& field) { return field["field_type"].text() != "TERMS"; };
  set_feature(guild, GATE, is_enabled);
  set_feature(guild, "MEMBER_VERIFICATION_MANUAL_APPROVAL",
              is_enabled && std::ranges::any_of(form["form_fields"].items(), is_question));
  audit(call, guild, {AUDIT_GUILD_UPDATE, guild.id, before, state()});
  tell_guild_changed(call.world, guild);
  return ok(form);
}

Answer set_mfa_level(Call& call) {
  Guild& guild = call.guild();
  // Ownership decides here, not a permission.
  require(id_of(guild.record["owner_id"]) == call.me->id);
  const Value before = guild.record;
  guild.record.set("mfa_level", call.body["level"]);
  audit(call, guild, {AUDIT_GUILD_UPDATE, guild.id, before, guild.record});
  tell_guild_changed(call.world, guild);
  return ok(only(call.body, {"level"}));
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/guilds/:/member-verification", get_form},
    {"PATCH", "/guilds/:/member-verification", change_form},
    {"POST", "/guilds/:/mfa", set_mfa_level},
};
// clang-format on

}

extern const Subject SAFETY{.routes = ROUTES};

}
