#pragma once

#include <cstdint>
#include <optional>

#include "base/result.h"
#include "discord/model/guild_settings.h"
#include "discord/model/screening_form.h"
#include "ui/widgets/names.h"

// How people join a guild. The service keeps it in two places: the guild's features and its screening form.
namespace ui::server_settings {

enum class JoinMode : uint8_t { InviteOnly, ApplyToJoin, Discoverable };

struct AccessState {
  JoinMode join_mode = JoinMode::InviteOnly;
  bool rules_required = false;
  ScreeningForm form{};
  bool is_discoverable = false;  // a server in Discovery can also have applications

  bool operator==(const AccessState&) const = default;
};

// What a save sends, in this order.
struct AccessSavePlan {
  std::optional<bool> discoverable;
  std::optional<ScreeningForm> form;
  std::optional<bool> form_enabled;
};

AccessState read_access_state(const GuildSettings&, const ScreeningForm&);

// Applies what was changed from `before` to `edited` to the state `now`.
AccessState merge_access(const AccessState& before, const AccessState& edited, const AccessState& now);

// The error says what is still missing.
Result<AccessSavePlan, Caption> plan_access_save(const AccessState& before, const AccessState& edited);

}
