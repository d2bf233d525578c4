/*
 * Compares this MLS code with test vectors, from single derivations up to whole groups. Each test
 * loads a named file and runs its checks on every case in it. Results that are fixed by their
 * input are compared directly; signatures and sealed secrets are random, so ours are checked by
 * verifying or opening them again. The last test follows one call epoch by epoch, each building on
 * the group that the one before left behind.
 */
#include "voice/mls/vectors_test.h"

#include "base/json/reader.h"
#include "voice/mls/framing.h"
#include "voice/mls/group.h"
#include "voice/mls/signing_key.h"
#include "voice/mls/welcome.h"

namespace voice::mls {
namespace {

using json::Value;

// The length of what precedes the object in vectors that hold a whole message. Others hold the
// bare object, which is read with a skip of 0.
constexpr size_t MESSAGE_HEADER = 4;

// The captured number tells which case failed. A file without items passes without any check.
void each_case(const std::string& name, const std::function<void(const Value&)>& check) {
  const Value file = vectors(name);
  for (size_t number = 0; number < file.items().size(); ++number) {
    CAPTURE(number);
    check(file.items()[number]);
  }
}

// Also checks that the value is written back as the same bytes, so each test that parses with it
// covers the writer too. Without a value, REQUIRE ends the test before the value is used.
template <class T> T parsed(const Value& hex, size_t skip = 0) {
  auto value = decode<T>(bytes_of(hex).substr(skip));
  REQUIRE(value.has_value());
  CHECK(encode(*value) == bytes_of(hex).substr(skip));
  return std::move(*value);
}

// A missing or unfit number makes value() throw, which fails the test instead of passing for a 0.
uint32_t number(const Value& value) {
  return value.as<uint32_t>().value();
}

// The public half is derived from the private one, so a wrong derivation shows in whatever test
// uses the pair.
KeyPair pair_of(const Value& hex) {
  return key_pair_of(bytes_of(hex)).value();
}

// The key schedule's epochs are given without an epoch number, which becomes 0 here; that test
// then sets the number and the group id itself.
GroupContext context_of(const Value& one) {
  return {.group_id = bytes_of(one["group_id"]),
          .epoch = one["epoch"].integer().value_or(0),
          .tree_hash = bytes_of(one["tree_hash"]),
          .confirmed_transcript_hash = bytes_of(one["confirmed_transcript_hash"])};
}

// The skip concerns only the key package; the two private keys come without a header.
OwnKeyPackage own_package(const Value& one, size_t skip) {
  return {parsed<KeyPackage>(one["key_package"], skip), pair_of(one["init_priv"]), pair_of(one["encryption_priv"])};
}

// Each path secret yields the pair of its own node by the same derivation as in a real path.
// Nothing is derived upwards, so the vector has to name every node whose key the member knows.
TreeKeys keys_of(const Value& member) {
  TreeKeys keys{.leaf = number(member["index"])};
  keys.pairs[node_of(keys.leaf)] = pair_of(member["encryption_priv"]);
  for (const Value& known : member["path_secrets"].items())
    keys.pairs[number(known["node"])] = derive_key_pair(derive_secret(bytes_of(known["path_secret"]), "node"));
  return keys;
}

}

TEST_CASE("mls vectors: lengths") {
  each_case("deserialization", [](const Value& one) {
    const std::string header = bytes_of(one["vlbytes_header"]);
    Reader reader(header);
    CHECK(reader.length() == number(one["length"]));
    // The string holds the length's own bytes and no content after it, so reading the length must
    // use up all of it.
    CHECK(reader.finished());
  });
}

// Where a relation doesn't exist, the vector has null. The functions don't notice this themselves:
// parent_of(3) is 7 even if 3 is the root of four leaves, and left_of has no meaning for a leaf.
// Hence the conditions.
TEST_CASE("mls vectors: tree math") {
  each_case("tree-math", [](const Value& one) {
    const NodeIndex root = root_of(number(one["n_leaves"]));
    CHECK(root == number(one["root"]));
    for (NodeIndex node = 0; node < number(one["n_nodes"]); ++node) {
      const auto told = [&](const char* name) { return one[name].items()[node]; };
      CHECK(told("left") == (is_leaf(node) ? Value() : left_of(node)));
      CHECK(told("right") == (is_leaf(node) ? Value() : right_of(node)));
      CHECK(told("parent") == (node == root ? Value() : parent_of(node)));
      CHECK(told("sibling") == (node == root ? Value() : sibling_of(node)));
    }
  });
}

TEST_CASE("mls vectors: labelled derivations, signatures and encryption") {
  each_case("crypto-basics", [](const Value& one) {
    const Value &reference = one["ref_hash"], &expanded = one["expand_with_label"], &derived = one["derive_secret"];
    CHECK(to_hex(reference_hash(reference["label"].text(), bytes_of(reference["value"]))) == reference["out"].text());
    CHECK(to_hex(expand_with_label(bytes_of(expanded["secret"]), expanded["label"].text(),
                                   bytes_of(expanded["context"]), number(expanded["length"]))) ==
          expanded["out"].text());
    CHECK(to_hex(derive_secret(bytes_of(derived["secret"]), derived["label"].text())) == derived["out"].text());

    const Value& signing = one["sign_with_label"];
    const std::string key = bytes_of(signing["pub"]), content = bytes_of(signing["content"]);
    const std::string_view label = signing["label"].text();
    CHECK(verify(key, label, content, bytes_of(signing["signature"])));
    // Our signature is verified and not compared, because ECDSA signatures of the same content
    // differ from each other.
    CHECK(verify(key, label, content, SigningKey::from_scalar(bytes_of(signing["priv"]))->sign(label, content)));
    // The label must be part of what is signed: the same signature under another label has to
    // fail.
    CHECK_FALSE(verify(key, "another", content, bytes_of(signing["signature"])));

    const Value& sealing = one["encrypt_with_label"];
    const Envelope envelope(sealing["label"].text(), bytes_of(sealing["context"]));
    const KeyPair own = pair_of(sealing["priv"]);
    const std::string plain = bytes_of(sealing["plaintext"]);
    // First the vector's ciphertext, then one of our own. Sealing uses a fresh key each time, so
    // only the opened text can be compared.
    CHECK(envelope.open(own, {bytes_of(sealing["kem_output"]), bytes_of(sealing["ciphertext"])}) == plain);
    CHECK(envelope.open(own, envelope.seal(bytes_of(sealing["pub"]), plain)) == plain);
  });
}

// Runs the epochs of a case as one chain: the init secret of each goes into the joiner secret of
// the next. A mistake in one epoch therefore shows in those after it as well, and the first
// failure is the one to look at.
TEST_CASE("mls vectors: key schedule") {
  each_case("key-schedule", [](const Value& one) {
    Secret init(bytes_of(one["initial_init_secret"]));
    uint64_t count = 0;
    for (const Value& epoch : one["epochs"].items()) {
      GroupContext context = context_of(epoch);
      context.group_id = bytes_of(one["group_id"]);
      context.epoch = count++;
      const Secret psk(bytes_of(epoch["psk_secret"]));
      const Secret joiner = joiner_secret(init, Secret(bytes_of(epoch["commit_secret"])), context);
      const EpochSecrets secrets = epoch_secrets(joiner, context, psk);
      const Value& wish = epoch["exporter"];
      // If this fails, the failures after it say little, since the secrets are derived from the
      // context.
      CHECK(to_hex(encode(context)) == epoch["group_context"].text());
      CHECK(to_hex(welcome_secret(joiner, psk)) == epoch["welcome_secret"].text());
      CHECK(to_hex(secrets.confirmation_key) == epoch["confirmation_key"].text());
      CHECK(to_hex(secrets.membership_key) == epoch["membership_key"].text());
      CHECK(to_hex(secrets.authenticator) == epoch["epoch_authenticator"].text());
      CHECK(to_hex(export_secret(secrets, wish["label"].text(), bytes_of(wish["context"]), number(wish["length"]))) ==
            wish["secret"].text());
      init = secrets.init;
    }
  });
}

TEST_CASE("mls vectors: transcript hashes") {
  each_case("transcript-hashes", [](const Value& one) {
    // The vector begins with the message's kind, which is not part of the fields read below.
    const std::string content = bytes_of(one["authenticated_content"]).substr(sizeof PUBLIC_MESSAGE);
    Reader reader(content);
    PublicMessage commit;
    // Read field by field, as this form has no membership tag and so isn't a whole PublicMessage.
    read_each(reader, commit.content, commit.signature, commit.confirmation_tag);
    REQUIRE(reader.finished());
    // Each step feeds the next: the old interim hash and the commit give the confirmed hash, its
    // MAC is the confirmation tag, and the confirmed hash with that tag gives the new interim
    // hash.
    const std::string confirmed = confirmed_transcript_hash(bytes_of(one["interim_transcript_hash_before"]), commit);
    CHECK(to_hex(confirmed) == one["confirmed_transcript_hash_after"].text());
    CHECK(mac(bytes_of(one["confirmation_key"]), confirmed) == commit.confirmation_tag);
    CHECK(to_hex(interim_transcript_hash(confirmed, commit.confirmation_tag)) ==
          one["interim_transcript_hash_after"].text());
  });
}

// The signature and the membership tag both depend on the group context, so a context encoded
// wrongly fails both checks.
TEST_CASE("mls vectors: a member's public message") {
  each_case("message-protection", [](const Value& one) {
    const auto message = parsed<PublicMessage>(one["proposal_pub"]);
    CHECK(is_signed_by(message, bytes_of(one["signature_pub"]), context_of(one)));
    CHECK(membership_tag(message, Secret(bytes_of(one["membership_key"])), context_of(one)) == message.membership_tag);
  });
}

// Only reading and writing are tested here; whether signatures or trees are valid doesn't matter.
TEST_CASE("mls vectors: messages are written as they were read") {
  each_case("messages", [](const Value& one) {
    const std::string welcome = bytes_of(one["mls_welcome"]);
    // Not done by parsed(): a welcome is read together with its header but written without it, so
    // the two strings would differ.
    CHECK(encode(decode<Welcome>(welcome).value()) == welcome.substr(MESSAGE_HEADER));
    parsed<GroupInfo>(one["mls_group_info"], MESSAGE_HEADER);
    parsed<KeyPackage>(one["mls_key_package"], MESSAGE_HEADER);
    // An add proposal consists of just a key package, so its bytes are read as one.
    parsed<KeyPackage>(one["add_proposal"]);
    parsed<Tree>(one["ratchet_tree"]);
    parsed<Commit>(one["commit"]);
    parsed<PublicMessage>(one["public_message_proposal"]);
    parsed<PublicMessage>(one["public_message_commit"]);
  });
}

// Compares the encoding as well as the hash. The encoding shows where a new leaf went, which
// parents list it as unmerged, and whether the tree shrank.
TEST_CASE("mls vectors: adding to and removing from a tree") {
  each_case("tree-operations", [](const Value& one) {
    auto tree = parsed<Tree>(one["tree_before"]);
    const auto proposal = parsed<Proposal>(one["proposal"]);
    if (const Add* add = std::get_if<Add>(&proposal))
      tree.add(add->key_package.leaf);
    else
      tree.remove(std::get<Remove>(proposal).leaf);
    CHECK(to_hex(encode(tree)) == one["tree_after"].text());
    CHECK(to_hex(tree.hash()) == one["tree_hash_after"].text());
  });
}

TEST_CASE("mls vectors: trees are valid, with their hashes and resolutions") {
  each_case("tree-validation", [](const Value& one) {
    const auto tree = parsed<Tree>(one["tree"]);
    const auto checked = tree.check(bytes_of(one["group_id"]));
    // The error is only read if there is one, as it may not be touched on success.
    CHECK_MESSAGE(checked, (checked ? "" : checked.error().text));
    // Hashes and resolutions are checked for every node, so a mistake can be traced to the lowest
    // subtree that has it.
    for (NodeIndex node = 0; node < one["tree_hashes"].items().size(); ++node) {
      CHECK(to_hex(tree.hash(node)) == one["tree_hashes"].items()[node].text());
      CHECK(Value(tree.resolution(node)) == one["resolutions"].items()[node]);
    }
  });
}

// First the vector's paths are taken by all members except their senders, then a path of our own.
// The second part shows that make_path and take_path agree, and the first that they don't merely
// share a mistake.
TEST_CASE("mls vectors: every member takes every other's path, and one that we make") {
  each_case("treekem", [](const Value& one) {
    const auto before = parsed<Tree>(one["ratchet_tree"]);
    const auto members = one["leaves_private"].items();
    const auto all_take = [&](LeafIndex sender, const UpdatePath& path, std::string_view secret,
                              std::string_view hash) {
      for (const Value& member : members) {
        // Each member starts from fresh copies, because take_path changes the tree, the keys and
        // the context.
        Tree tree = before;
        TreeKeys keys = keys_of(member);
        GroupContext context = context_of(one);
        // The sender is left out: a path is sealed to the nodes beside it, so its maker has
        // nothing to open.
        if (keys.leaf == sender) continue;
        const auto taken = take_path(tree, keys, context, sender, path, {});
        REQUIRE_MESSAGE(taken, (taken ? "" : taken.error().text));
        CHECK(std::string_view(*taken) == secret);
        CHECK(context.tree_hash == hash);
      }
    };
    for (const Value& told : one["update_paths"].items())
      all_take(number(told["sender"]), parsed<UpdatePath>(told["update_path"]), bytes_of(told["commit_secret"]),
               bytes_of(told["tree_hash_after"]));

    Tree tree = before;
    TreeKeys keys = keys_of(members.back());
    GroupContext context = context_of(one);
    const auto key = SigningKey::from_scalar(bytes_of(members.back()["signature_priv"])).value();
    const MadePath made = make_path(tree, keys, context, key, {});
    // Checks what take_path doesn't look at as a whole: parent hashes through the entire tree, the
    // leaf's signature and the uniqueness of keys.
    CHECK(tree.check(context.group_id));
    all_take(keys.leaf, made.path, made.commit_secret, context.tree_hash);
  });
}

// Opens the welcome without joining. The signature shows that the GroupInfo came out whole, and
// the confirmation tag that the joiner secret is right, as its key is derived from that secret.
TEST_CASE("mls vectors: a welcome opens") {
  each_case("welcome", [](const Value& one) {
    const auto opened = open_welcome(decode<Welcome>(bytes_of(one["welcome"])).value(),
                                     parsed<KeyPackage>(one["key_package"], MESSAGE_HEADER), pair_of(one["init_priv"]));
    const GroupInfo& info = opened.value().info;
    CHECK(verify(bytes_of(one["signer_pub"]), "GroupInfoTBS", to_be_signed(info), info.signature));
    CHECK(mac(epoch_secrets(opened->joiner, info.context).confirmation_key, info.context.confirmed_transcript_hash) ==
          info.confirmation_tag);
  });
}

// Goes all the way to a group, whose authenticator is derived from the epoch's secrets. Equal
// authenticators mean that the joiner arrived at the same epoch as the others.
TEST_CASE("mls vectors: joining a group") {
  each_case("passive-client-welcome", [](const Value& one) {
    const auto group = join_group(decode<Welcome>(bytes_of(one["welcome"])).value(), own_package(one, MESSAGE_HEADER));
    REQUIRE_MESSAGE(group, (group ? "" : group.error().text));
    CHECK(to_hex(group->secrets.authenticator) == one["initial_epoch_authenticator"].text());
  });
}

TEST_CASE("mls vectors: following a call of up to 51 members") {
  const Value call = vectors("call-group");
  // Without this file the test passes and checks nothing.
  if (call.is_null()) return;
  // Integers are encoded with the high byte first, so swapping gives the id with its low byte
  // first: 1 becomes 01 00 00 00 00 00 00 00.
  const std::string own = encode(std::byteswap(uint64_t(std::stoull(std::string(call["user_id"].text())))));
  auto group = join_group(parsed<Welcome>(call["welcome"]), own_package(call, 0));
  // Holds `group` by reference and so looks at the current epoch on each call. It is also where a
  // refused welcome or commit comes to light.
  const auto check_epoch = [&](const Value& epoch) {
    REQUIRE_MESSAGE(group, (group ? "" : group.error().text));
    CHECK(to_hex(group->secrets.authenticator) == epoch["epoch_authenticator"].text());
    CHECK(to_hex(export_secret(group->secrets, "Discord Secure Frames v0", own, KEY_SIZE)) == epoch["exported"].text());
  };
  check_epoch(call["joined"]);
  // Exactly one external sender is expected, and the group must have kept it as the vector gives
  // it.
  CHECK(external_senders(*group) == std::vector{parsed<ExternalSender>(call["external_sender"])});
  for (const Value& epoch : call["epochs"].items()) {
    // A new list for each epoch, since proposals are checked against the group as it was before
    // the commit and count only for that commit.
    std::vector<CheckedProposal> proposals;
    for (const Value& message : epoch["proposals"].items())
      proposals.push_back(check_proposal(*group, parsed<PublicMessage>(message)).value());
    // The new group replaces the old one even when the commit is refused; check_epoch then stops
    // the test before the next round uses it.
    group = take_commit(*group, parsed<PublicMessage>(epoch["commit"]), proposals);
    check_epoch(epoch);
  }
}

}
