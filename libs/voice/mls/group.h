#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/result.h"
#include "voice/mls/key_package.h"
#include "voice/mls/key_schedule.h"
#include "voice/mls/tree_kem.h"

// An MLS group (RFC 9420, 11 and 12) in which only the external sender proposes, and only Adds and Removes.
namespace voice::mls {

// One member's view of one epoch. It never changes: a commit gives the next one, to be kept or dropped.
struct Group {
  GroupContext context;
  Tree tree;
  TreeKeys keys;
  EpochSecrets secrets;
  std::string interim_transcript_hash;
};

struct CheckedProposal {
  std::string reference;
  Proposal proposal;
};

struct MadeCommit {
  PublicMessage message;
  std::optional<Welcome> welcome;
  Group next;
};

Group found_group(std::string id, const OwnKeyPackage&, const ExternalSender&);
Result<Group> join_group(const Welcome&, const OwnKeyPackage&);

std::vector<ExternalSender> external_senders(const Group&);

Result<CheckedProposal> check_proposal(const Group&, const PublicMessage&);
Result<MadeCommit> make_commit(const Group&, std::span<const CheckedProposal>, const SigningKey&);  // with a path
Result<Group> take_commit(const Group&, const PublicMessage& of_another, std::span<const CheckedProposal> known);

}
