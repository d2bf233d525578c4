#pragma once

#include <map>
#include <span>

#include "base/result.h"
#include "voice/mls/tree.h"

// How a committer gives its path new keys and sends them to the others (RFC 9420, 7.4 to 7.6).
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

// Both functions change tree and keys, even when they fail, and put the new tree's hash into the provisional context.
// The `added` get their secrets by a welcome instead.
MadePath make_path(Tree&, TreeKeys&, GroupContext&, const SigningKey&, std::span<const LeafIndex> added);
Result<Secret> take_path(Tree&, TreeKeys&, GroupContext&, LeafIndex sender, const UpdatePath&,
                         std::span<const LeafIndex> added);

// Takes the secret of the lowest node above both members. Derives from it the keys up to the root, and returns the
// commit secret.
Result<Secret> take_path_secret(const Tree&, TreeKeys&, LeafIndex sender, Secret);
NodeIndex common_ancestor(LeafIndex, LeafIndex);

}
