#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "voice/mls/messages.h"

namespace voice::e2ee {

inline constexpr size_t LONGEST_MESSAGE = 65536, MOST_PROPOSALS = 256;

// The payload of op 27: one of the two lists is empty.
struct ProposalChanges {
  std::vector<mls::PublicMessage> appended;  // each names external sender 0; signatures are not checked yet
  std::vector<std::string> revoked;          // references
};

Result<ProposalChanges> read_proposal_changes(std::string_view payload);

// For the server's side. `messages` are encoded proposals, one after the other.
std::string append_proposals(std::string_view messages);
std::string revoke_proposals(const std::vector<std::string>& references);

}
