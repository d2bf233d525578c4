#pragma once

#include <string>
#include <string_view>

#include "base/result.h"
#include "voice/mls/messages.h"

// Leaf nodes and key packages (RFC 9420, 7.2, 7.3 and 10). Lifetimes are written as endless, and not checked.
namespace voice::mls {

class SigningKey;

struct OwnKeyPackage {
  KeyPackage package;
  KeyPair init, encryption;
};

OwnKeyPackage make_key_package(std::string identity, const SigningKey&);
std::string reference_of(const KeyPackage&);
Result<void> check(const KeyPackage&);

// A leaf's signature covers its group and its place in the tree. A key package's leaf has neither yet, and ignores
// them.
void sign(LeafNode&, const SigningKey&, std::string_view group_id, LeafIndex);
Result<void> check(const LeafNode&, std::string_view group_id, LeafIndex);

}
