/*
 * Turns the payload of op 27 into appended proposals or revoked references, and back. The first
 * byte picks the list; appended messages stand back to back inside one length-prefixed vector, so
 * they are read until it runs out. The first bad one fails the whole payload.
 */
#include "voice/e2ee/proposals.h"

#include "voice/mls/crypto.h"

namespace voice::e2ee {
namespace {

using mls::refused;

constexpr uint8_t APPEND = 0, REVOKE = 1;

// Takes the reader by value, so peeking leaves the caller's position alone.
bool is_other_kind_of_message(mls::Reader ahead) {
  const auto version = ahead.number<uint16_t>(), format = ahead.number<uint16_t>();
  return version == mls::VERSION && format >= mls::PRIVATE_MESSAGE && format <= mls::KEY_PACKAGE;
}

Result<ProposalChanges> read_appended(std::string_view vector) {
  const auto content = mls::decode<std::string>(vector);
  if (!content) return refused("Invalid DAVE proposal vector");
  ProposalChanges changes;
  for (mls::Reader reader(*content); reader.has_more();) {
    // Checked before parsing, so message 257 is refused without being read.
    if (changes.appended.size() == MOST_PROPOSALS) return refused("Too many DAVE proposals");
    if (is_other_kind_of_message(reader)) return refused("DAVE requires external public proposals");
    mls::PublicMessage& message = changes.appended.emplace_back();
    read(reader, message);
    if (reader.failed()) return refused("Invalid MLS proposal message");
    // MLS lets members send proposals too; here just those of external sender 0 count.
    if (message.content.sender != mls::Sender{mls::Sender::External, 0} ||
        !std::holds_alternative<mls::Proposal>(message.content.body))
      return refused("DAVE proposal was not sent by the external sender");
  }
  return changes;
}

}

Result<ProposalChanges> read_proposal_changes(std::string_view payload) {
  // payload[0] below needs at least one byte.
  if (payload.empty()) return refused("Truncated DAVE proposal");
  if (payload[0] == APPEND) return read_appended(payload.substr(1));
  if (payload[0] != REVOKE) return refused("Unsupported DAVE proposal operation");
  auto references = mls::decode<std::vector<std::string>>(payload.substr(1));
  if (!references) return refused("DAVE proposal validation failed");
  return ProposalChanges{.revoked = std::move(*references)};
}

std::string append_proposals(std::string_view messages) {
  return mls::encode(APPEND, messages);
}

std::string revoke_proposals(const std::vector<std::string>& references) {
  return mls::encode(REVOKE, references);
}

}
