/*
 * Lets a delivery service propose membership changes and route commits and welcomes by reading
 * just their public parts. A key package passes check_key_package before it goes into propose_add,
 * and the references returned with proposals are those that read_commit later finds in a commit.
 */
#include "voice/mls/delivery.h"

#include "voice/mls/crypto.h"
#include "voice/mls/framing.h"
#include "voice/mls/key_package.h"
#include "voice/mls/signing_key.h"
#include "voice/mls/welcome.h"

namespace voice::mls {
namespace {

SignedProposal propose(const SigningKey& key, const GroupAt& group, Proposal proposal) {
  // The group context stays empty, because an external sender's signature does not cover it.
  const PublicMessage message = sign({group.id, group.epoch, {Sender::External, 0}, {}, std::move(proposal)}, key, {});
  return {encode(message), proposal_reference(message)};
}

}

std::string external_sender(const SigningKey& key) {
  return encode(ExternalSender{key.public_key(), {"delivery"}});
}

Result<KeyPackageFacts> check_key_package(std::string_view bare) {
  const auto package = decode<KeyPackage>(bare);
  if (!package) return refused("the key package is malformed");
  if (const auto checked = check(*package); !checked) return std::unexpected(checked.error());
  const LeafNode& leaf = package->leaf;
  return KeyPackageFacts{leaf.credential.identity, reference_of(*package), leaf.not_before, leaf.not_after};
}

SignedProposal propose_add(const SigningKey& key, const GroupAt& group, std::string_view checked_key_package) {
  // The value is taken without a test, so the bytes must have passed check_key_package.
  return propose(key, group, Add{decode<KeyPackage>(checked_key_package).value()});
}

SignedProposal propose_remove(const SigningKey& key, const GroupAt& group, uint32_t leaf) {
  return propose(key, group, Remove{leaf});
}

// Reads one message from the front and reports where it ended: 900 bytes with 600 left give a size
// of 300. Signature and tags are left for the members to check, since the membership tag needs a
// secret of the group.
Result<CommitFacts> read_commit(std::string_view commit_and_welcome) {
  Reader reader(commit_and_welcome);
  PublicMessage message;
  read(reader, message);
  const FramedContent& content = message.content;
  const Commit* commit = std::get_if<Commit>(&content.body);
  if (reader.failed() || !commit || content.sender.type != Sender::Member) return refused("it is no member's commit");
  return CommitFacts{{content.group_id, content.epoch},
                     content.sender.index,
                     commit->references,
                     commit_and_welcome.size() - reader.left()};
}

// Cuts a welcome down to one newcomer's entry. The encrypted group info is common to all newcomers
// and is passed on unopened.
Result<std::string> welcome_for(std::string_view bytes, std::string_view key_package_reference) {
  const auto welcome = decode<Welcome>(bytes);
  if (!welcome) return refused("the welcome is malformed");
  const EncryptedGroupSecrets* own = secrets_for(*welcome, key_package_reference);
  if (!own) return refused("the welcome leaves out a new member");
  return encode(Welcome{welcome->cipher_suite, {*own}, welcome->encrypted_group_info});
}

}
