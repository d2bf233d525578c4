/*
 * Plays a member who signs whatever she sends, and checks that the receivers still refuse what
 * breaks the protocol. The fixture builds a group of two with one more commit at hand. Its helpers
 * alter that commit or its welcome, redo the signatures around the change, and return a word for
 * success or the text of the refusal, which the tests compare exactly.
 */
#include <doctest/doctest.h>

#include "voice/mls/delivery.h"
#include "voice/mls/framing.h"
#include "voice/mls/group.h"
#include "voice/mls/signing_key.h"
#include "voice/mls/welcome.h"

namespace voice::mls {
namespace {

// Ana and Ben are in a group, and Ana has made a commit that adds Cleo. She signs whatever a test makes of it.
struct Insider {
  // The order matters: at() takes the epoch from ana, so she steps into epoch 1 before Cleo's Add
  // is proposed, and Ben joins by the first welcome before made is overwritten. Both end in epoch
  // 1, with made leading to epoch 2.
  Insider() {
    const auto ben_package = make_key_package("ben", SigningKey::generate());
    ana = found_group("call", make_key_package("ana", key), decode<ExternalSender>(external_sender(server)).value());
    made = make_commit(ana, std::vector{add(ben_package.package)}, key).value();
    ana = made.next;
    ben = join_group(*made.welcome, ben_package).value();
    proposals = {add(cleo.package)};
    made = make_commit(ana, proposals, key).value();
  }

  CheckedProposal checked(const SignedProposal& proposal) const {
    return check_proposal(ana, decode<PublicMessage>(proposal.message).value()).value();
  }
  GroupAt at() const { return {"call", ana.context.epoch}; }
  CheckedProposal add(const KeyPackage& package) const { return checked(propose_add(server, at(), encode(package))); }

  // Signature and membership tag are redone, so a refusal comes from the rigged commit and not
  // from its wrapping. The old confirmation tag stays, as take_commit reaches it after the checks
  // that the other cases are about.
  std::string ben_on(const Commit& commit) const {
    FramedContent content = made.message.content;
    content.body = commit;
    PublicMessage message = sign(content, key, ana.context);
    message.confirmation_tag = made.message.confirmation_tag;
    message.membership_tag = membership_tag(message, ana.secrets.membership_key, ana.context);
    const auto next = take_commit(ben, message, proposals);
    return next ? "taken" : next.error().text;
  }

  // Cleo's real welcome is opened and sealed again around the given tree. The tree hash is made to
  // fit before signing, because the signature covers it, so the tree's own content decides.
  std::string cleo_on(const Tree& tree) const {
    OpenedWelcome opened = open_welcome(*made.welcome, cleo.package, cleo.init).value();
    opened.info.extensions = {{RATCHET_TREE, encode(tree)}};
    opened.info.context.tree_hash = tree.hash();
    opened.info.signature = key.sign("GroupInfoTBS", to_be_signed(opened.info));
    const Newcomer newcomer{&cleo.package, *opened.path_secret};
    const auto group = join_group(seal_welcome(opened.info, opened.joiner, {&newcomer, 1}), cleo);
    return group ? "joined" : group.error().text;
  }

  // These and cleo are initialized before the constructor's body, which needs them.
  const SigningKey server = SigningKey::generate(), key = SigningKey::generate();
  const OwnKeyPackage cleo = make_key_package("cleo", SigningKey::generate());
  Group ana, ben;
  std::vector<CheckedProposal> proposals;
  MadeCommit made;
};

}

TEST_CASE("mls: a length is read only in its shortest form") {
  // The first spends two bytes on length 1, the second begins with the bits 11, which stand for no
  // length, and the third promises two bytes but holds one.
  for (const std::string_view bytes : {"\x40\x01x", "\xC0\x01x", "\x02x"}) CHECK_FALSE(decode<std::string>(bytes));
  // The prefix grows to two bytes at 64 and to four at 16384.
  for (const size_t size : {0, 63, 64, 16383, 16384})
    CHECK(decode<std::string>(encode(std::string(size, 'x'))) == std::string(size, 'x'));
}

TEST_CASE_FIXTURE(Insider, "mls: a commit that its sender has rigged and signed is refused") {
  const std::string fresh = generate_key_pair().public_key;
  const auto signed_again = [&](LeafNode& leaf) { sign(leaf, key, "call", 0); };
  // A flipped bit takes a key off the curve, while fresh is a good point and gets as far as the
  // parent hash.
  const std::pair<std::function<void(Commit&)>, std::string> CASES[] = {
      {[](Commit&) {}, "the commit has a wrong confirmation tag"},  // the new signature is in the transcript
      {[](Commit& commit) { commit.references[0][0] ^= 1; }, "the commit names an unknown proposal, or one twice"},
      {[](Commit& commit) { commit.references.resize(2, commit.references[0]); },
       "the commit names an unknown proposal, or one twice"},
      {[](Commit& commit) { commit = {}; }, "the commit needs a path"},
      {[](Commit& commit) { commit.path->nodes.pop_back(); }, "the path has a wrong length"},
      {[](Commit& commit) { commit.path->nodes[0].encrypted_path_secret.clear(); }, "the path leaves somebody out"},
      {[](Commit& commit) { commit.path->nodes[0].encrypted_path_secret[0].kem_output[9] ^= 1; },
       "the path's secret doesn't open"},
      {[](Commit& commit) { commit.path->nodes[0].encryption_key[9] ^= 1; }, "the path has a bad key"},
      {[&](Commit& commit) { commit.path->nodes[0].encryption_key = fresh; }, "the path has a wrong parent hash"},
      {[&](Commit& commit) { commit.path->nodes[0].encryption_key = ben.tree.encryption_key(2); },
       "the path has a key that is not new"},
      {[&](Commit& commit) { commit.path->leaf.encryption_key = fresh; }, "a leaf has a wrong signature"},
      {[&](Commit& commit) {
         // Signed again for Ana's leaf, the new name passes the signature check and fails as a
         // change of name.
         commit.path->leaf.credential = {"dora"};
         signed_again(commit.path->leaf);
       },
       "the committer became somebody else"},
  };
  CHECK(take_commit(ben, made.message, proposals));
  for (const auto& [rig, refusal] : CASES) {
    Commit commit = std::get<Commit>(made.message.content.body);
    rig(commit);
    CHECK(ben_on(commit) == refusal);
  }
}

// Doctest runs this from the start, with a new fixture, for each subcase, so the tree has one
// change at a time.
TEST_CASE_FIXTURE(Insider, "mls: a welcome into a rigged tree is refused") {
  Tree tree = made.next.tree;
  CHECK(cleo_on(tree) == "joined");
  std::string refusal;
  SUBCASE("keys that no member made") {
    tree.set_path(1, std::vector{generate_key_pair().public_key, generate_key_pair().public_key});
    refusal = "no member vouches for a node with a parent hash";
  }
  SUBCASE("a member under another name") {
    LeafNode leaf = make_key_package("dora", SigningKey::generate()).package.leaf;
    leaf.credential = {"finn"};
    tree.add(leaf);
    refusal = "a leaf has a wrong signature";
  }
  SUBCASE("a member twice") {
    tree.add(cleo.package.leaf);
    refusal = "two nodes have one encryption key";
  }
  CHECK(cleo_on(tree) == refusal);
}

// Built by hand, as make_commit adds a path; without one the commit secret is zero. The signature
// goes into the transcript hash, the hash into the new context, and the context into the secrets
// that make the confirmation tag. The membership tag still belongs to the old epoch.
TEST_CASE_FIXTURE(Insider, "mls: Adds alone may be committed without a path") {
  Group next = ana;
  next.tree.add(cleo.package.leaf);
  PublicMessage message = sign({"call", 1, {}, {}, Commit{{proposals[0].reference}, {}}}, key, ana.context);
  ++next.context.epoch;
  next.context.tree_hash = next.tree.hash();
  next.context.confirmed_transcript_hash = confirmed_transcript_hash(ana.interim_transcript_hash, message);
  const auto secrets = epoch_secrets(joiner_secret(ana.secrets.init, zero_secret(), next.context), next.context);
  message.confirmation_tag = mac(secrets.confirmation_key, next.context.confirmed_transcript_hash);
  message.membership_tag = membership_tag(message, ana.secrets.membership_key, ana.context);
  CHECK(take_commit(ben, message, proposals));
}

// Leaf 0 is Ana, who commits, and leaf 2 lies past Ben's. The last one, doubled into a 32-bit node
// index, would wrap to 2, Ben's node. check_proposal lets these through, so make_commit has to
// refuse them.
TEST_CASE_FIXTURE(Insider, "mls: nobody commits the removal of a blank leaf, of no leaf or of themselves") {
  for (const LeafIndex leaf : {0u, 2u, 0x8000'0001u})
    CHECK_FALSE(make_commit(ana, std::vector{checked(propose_remove(server, at(), leaf))}, key));
}

}
