#pragma once

#include <map>
#include <span>

#include "base/result.h"
#include "voice/mls/tree.h"

// How a committer gives its path new keys and tells them to the others (RFC 9420, 7.4 to 7.6).
namespace voice::mls {

class SigningKey;

// The private half of the tree: what one member knows.
struct TreeKeys {
  LeafIndex leaf = 0;
  std::map<NodeIndex, KeyPair> pairs;
};

struct MadePath {
  UpdatePath path;
  std::map<NodeIndex, Secret> path_secrets;
  Secret commit_secret;
};

// Both change tree and keys, even when they fail, and put the new tree's hash into the provisional context.
// The `added` get their secrets by a welcome instead.
MadePath make_path(Tree&, TreeKeys&, GroupContext&, const SigningKey&, std::span<const LeafIndex> added);
Result<Secret> take_path(Tree&, TreeKeys&, GroupContext&, LeafIndex sender, const UpdatePath&,
                         std::span<const LeafIndex> added);

// From the secret of the lowest node that lies above both members, the keys up to the root; then the commit secret.
Result<Secret> take_path_secret(const Tree&, TreeKeys&, LeafIndex sender, Secret);
NodeIndex common_ancestor(LeafIndex, LeafIndex);

}
