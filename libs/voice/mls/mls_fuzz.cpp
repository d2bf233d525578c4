/*
 * Builds one small call by real group operations, then lets the input bend its messages and hands
 * them to the code that receives them. The first input byte picks a target; the rest is either a
 * list of edits to a valid encoding or raw bytes to parse. Edited proposals, commits and trees are
 * signed again before a member handles them, so that the checks behind the signature are reached.
 * All runs share one const scene.
 */
#include <cassert>

#include "voice/e2ee/proposals.h"
#include "voice/mls/delivery.h"
#include "voice/mls/framing.h"
#include "voice/mls/group.h"
#include "voice/mls/signing_key.h"
#include "voice/mls/welcome.h"

// Random bytes seldom read as MLS and never bear a signature. So the input is a list of edits to real messages, which
// a member or the server then signs: what a hostile insider could send.
namespace voice::mls {
namespace {

// Ends with ana and ben in epoch 1, while `made` and `opened` come from the commit that leads to
// epoch 2. So ben can still take that commit, and cleo can still join by its welcome.
struct Scene {
  Scene() {
    std::vector<OwnKeyPackage> packages;
    ana = found_group("call", make_key_package("ana", key), *decode<ExternalSender>(external_sender(server)));
    for (int i = 0; i < 4; ++i) packages.push_back(make_key_package("member", SigningKey::generate()));
    for (const OwnKeyPackage& own : packages) propose(propose_add(server, {"call", 0}, encode(own.package)));
    // The exchange empties the list, so that the second commit carries only the two proposals of
    // epoch 1.
    made = *make_commit(ana, std::exchange(proposals, {}), key);
    ana = made.next;
    ben = *join_group(*made.welcome, packages[0]);
    propose(propose_remove(server, {"call", 1}, 3));
    propose(propose_add(server, {"call", 1}, encode(cleo.package)));
    made = *make_commit(ana, proposals, key);
    opened = *open_welcome(*made.welcome, cleo.package, cleo.init);
  }

  void propose(const SignedProposal& signed_one) {
    // Each call overwrites this one. What stays for the edits is the last: the server's proposal
    // to add cleo.
    proposal = *decode<PublicMessage>(signed_one.message);
    proposals.push_back(*check_proposal(ana, proposal));
  }

  const SigningKey server = SigningKey::generate(), key = SigningKey::generate();
  const OwnKeyPackage cleo = make_key_package("cleo", SigningKey::generate());
  Group ana, ben;
  PublicMessage proposal;
  std::vector<CheckedProposal> proposals;
  MadeCommit made;
  OpenedWelcome opened;
};

// Each edit: a place, how many bytes go there, and those that come instead.
template <class T> std::optional<T> edited(const T& original, std::string_view edits) {
  std::string bytes = encode(original);
  for (Reader reader(edits); reader.has_more();) {
    // The remainder keeps the place inside the string or at its end: with 100 bytes, 205 becomes
    // 205 % 101 = 3. A cut that runs past the end is shortened by replace.
    const size_t place = reader.number<uint16_t>() % (bytes.size() + 1);
    const uint8_t cut = reader.number<uint8_t>();
    bytes.replace(place, cut, reader.take(reader.number<uint8_t>()));
  }
  auto value = decode<T>(bytes);
  // What was read must be written back byte for byte. A welcome is exempt, since it may be read
  // with a message header that encode leaves out.
  assert(!value || (std::is_same_v<T, Welcome>) || encode(*value) == bytes);
  return value;
}

void try_proposal(const Scene& scene, FramedContent content) {
  if (const auto checked = check_proposal(scene.ben, sign(std::move(content), scene.server, {})))
    (void)make_commit(scene.ana, {&*checked, 1}, scene.key);
}

// Signs from the inside out: the leaf is part of the content that the message's signature covers,
// and the membership tag is made from the signed message.
void try_commit(const Scene& scene, FramedContent content) {
  const Group& ana = scene.ana;
  if (Commit* commit = std::get_if<Commit>(&content.body); commit && commit->path)
    sign(commit->path->leaf, scene.key, "call", 0);
  PublicMessage message = sign(std::move(content), scene.key, ana.context);
  message.membership_tag = membership_tag(message, ana.secrets.membership_key, ana.context);
  (void)take_commit(scene.ben, message, scene.proposals);
}

// The tree hash must fit the edited tree and the signature must come last, or cleo would refuse
// the GroupInfo before looking at the tree.
void try_tree(const Scene& scene, const Tree& tree) {
  GroupInfo info = scene.opened.info;
  info.extensions = {{RATCHET_TREE, encode(tree)}};
  info.context.tree_hash = tree.hash();
  info.signature = scene.key.sign("GroupInfoTBS", to_be_signed(info));
  const Newcomer newcomer{&scene.cleo.package, *scene.opened.path_secret};
  (void)join_group(seal_welcome(info, scene.opened.joiner, {&newcomer, 1}), scene.cleo);
}

void try_as_it_is(std::string_view bytes) {
  (void)e2ee::read_proposal_changes(bytes);
  (void)check_key_package(bytes);
  (void)read_commit(bytes);
  (void)welcome_for(bytes, {});
  decode<ExternalSender>(bytes);
  decode<GroupInfo>(bytes);
  if (const auto tree = decode<Tree>(bytes)) (void)tree->check("call");
}

}
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  using namespace voice::mls;
  static const Scene scene;
  if (size == 0) return 0;
  const std::string_view rest(reinterpret_cast<const char*>(bytes) + 1, size - 1);
  switch (bytes[0] % 5) {
  case 0:
    if (const auto content = edited(scene.proposal.content, rest)) try_proposal(scene, *content);
    break;
  case 1:
    if (const auto content = edited(scene.made.message.content, rest)) try_commit(scene, *content);
    break;
  case 2:
    if (const auto tree = edited(scene.made.next.tree, rest)) try_tree(scene, *tree);
    break;
  case 3:
    if (const auto welcome = edited(*scene.made.welcome, rest)) (void)join_group(*welcome, scene.cleo);
    break;
  default:
    try_as_it_is(rest);
  }
  return 0;
}
