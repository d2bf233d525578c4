#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// What a delivery service does for a group of which it knows no secret. It is the group's external sender 0.
namespace voice::mls {

class SigningKey;

struct GroupAt {
  std::string id;
  uint64_t epoch = 0;
};

struct KeyPackageFacts {
  std::string identity, reference;
  uint64_t not_before = 0, not_after = 0;
};

struct SignedProposal {
  std::string message, reference;
};

struct CommitFacts {
  GroupAt group;
  uint32_t leaf = 0;                    // of the committer
  std::vector<std::string> references;  // of its proposals, in its order
  size_t size = 0;                      // a welcome may begin here
};

std::string external_sender(const SigningKey&);
Result<KeyPackageFacts> check_key_package(std::string_view bare);

SignedProposal propose_add(const SigningKey&, const GroupAt&, std::string_view checked_key_package);
SignedProposal propose_remove(const SigningKey&, const GroupAt&, uint32_t leaf);

Result<CommitFacts> read_commit(std::string_view commit_and_welcome);

// The bare welcome with the secrets of this one new member.
Result<std::string> welcome_for(std::string_view welcome, std::string_view key_package_reference);

}
