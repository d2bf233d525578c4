#pragma once

#include <cstdint>
#include <span>

#include "base/text/search_text.h"
#include "discord/model/permissions.h"
#include "ui/widgets/names.h"

// The permissions that the settings of roles and channels offer. Bits that aren't here are kept as they are.
namespace ui::server_settings {

// The kinds of channel that can overwrite a permission, as a set of bits.
enum class PermissionScope : uint8_t { Server, TextOnly, VoiceOnly, AnyChannel };

struct PermissionEntry {
  Permission permission;
  PermissionScope scope;
  const char *label, *description;
  const char* channel_label = label;

  bool applies_to(PermissionScope channels) const { return uint8_t(scope) & uint8_t(channels); }
};

struct PermissionGroup {
  const char* title;
  std::span<const PermissionEntry> entries;
};

std::span<const PermissionGroup> permission_groups();  // the general ones first
bool permission_matches(const text::SearchText&, const PermissionEntry&);

void set_permission(Permissions&, Permission, bool on);

}
