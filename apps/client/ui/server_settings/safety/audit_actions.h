#pragma once

#include <cstdint>
#include <span>

namespace ui::server_settings {

enum class AuditTone : uint8_t { Changed, Added, Removed };

// One of the service's action types.
struct AuditAction {
  uint64_t type;
  AuditTone tone;
  const char* filter_label;        // null: the filter doesn't offer it
  const char* sentence;            // audit_sentences.cpp fills its gaps
  const char* nameless = nullptr;  // in place of a {name} that nobody knows any more; null: it is a channel's
};

namespace audit_action {
inline constexpr uint64_t CHANNEL_CREATE = 10, MEMBER_UPDATE = 24, MEMBER_MOVE = 26, MEMBER_DISCONNECT = 27;
inline constexpr uint64_t MESSAGE_DELETE = 72, MESSAGE_BULK_DELETE = 73, VOICE_STATUS_SET = 192;
constexpr bool is_by_automod(uint64_t type) {
  return type >= 143 && type <= 145;
}
}

std::span<const AuditAction> audit_actions();
const AuditAction& audit_action_of(uint64_t type);  // also for a type that we don't know

}
