/*
 * Computes the id of the member list that a channel shows. If the everyone role can view the
 * channel, the id is a fixed word; otherwise the view rules are written as text, sorted, joined
 * and hashed. The result must match the service's bit for bit, so the text format and the hash
 * can't change.
 */
#include "discord/model/member_list_id.h"

#include <algorithm>
#include <bit>

namespace discord::model {
namespace {

// The hash that the service uses for the ids of its lists.
uint32_t murmur3(std::string_view text) {
  const auto scramble = [](uint32_t block) { return std::rotl(block * 0xCC9E2D51u, 15) * 0x1B873593u; };
  uint32_t hash = 0;
  size_t place = 0;
  for (; place + 4 <= text.size(); place += 4) {
    uint32_t block = 0;
    // The lowest byte comes first: "abcd" gives 0x64636261. The cast to uint8_t keeps bytes above
    // 127 from being sign-extended.
    for (size_t i = 0; i < 4; ++i) block |= uint32_t(uint8_t(text[place + i])) << (8 * i);
    hash = std::rotl(hash ^ scramble(block), 13) * 5 + 0xE6546B64u;
  }
  uint32_t rest = 0;
  for (size_t i = 0; place + i < text.size(); ++i) rest |= uint32_t(uint8_t(text[place + i])) << (8 * i);
  // With no bytes left over, rest is 0, scrambles to 0 and changes nothing.
  hash ^= scramble(rest) ^ uint32_t(text.size());
  hash = (hash ^ hash >> 16) * 0x85EBCA6Bu;
  hash = (hash ^ hash >> 13) * 0xC2B2AE35u;
  return hash ^ hash >> 16;
}

bool everyone_may_view(Snowflake guild, Permissions bits, std::span<const PermissionOverwrite> overwrites) {
  if (bits.has(ADMINISTRATOR)) return true;
  // The everyone role has the guild's own id. Deny is removed before allow is added, so allow wins
  // where both hold a bit.
  for (const PermissionOverwrite& overwrite : overwrites)
    if (!overwrite.for_member && overwrite.id == guild)
      bits = {(bits.bits & ~overwrite.deny.bits) | overwrite.allow.bits};
  return bits.has(VIEW_CHANNEL);
}

std::string viewers_hash(std::span<const PermissionOverwrite> overwrites) {
  std::vector<std::string> rules;
  for (const PermissionOverwrite& overwrite : overwrites) {
    if (overwrite.allow.has(VIEW_CHANNEL))
      rules.push_back("allow:" + to_string(overwrite.id));
    else if (overwrite.deny.has(VIEW_CHANNEL))
      rules.push_back("deny:" + to_string(overwrite.id));
  }
  // Makes the id independent of the overwrites' order. The order is that of text, so "allow:10"
  // comes before "allow:9".
  std::ranges::sort(rules);
  std::string joined;
  for (const std::string& rule : rules) (joined += joined.empty() ? "" : ",") += rule;
  // Without any view rule the text is empty and the id is "0".
  return std::to_string(murmur3(joined));
}

}

std::string member_list_id(Snowflake guild, Permissions everyone, std::span<const PermissionOverwrite> overwrites) {
  return everyone_may_view(guild, everyone, overwrites) ? "everyone" : viewers_hash(overwrites);
}

}
