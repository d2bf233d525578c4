/*
 * Turns the protocol's structures into bytes and back, with a read and a write for each. The order
 * of the arguments is the order on the wire, so the two have to change together: signatures and
 * hashes are taken over what is written, not over the bytes that came in. A wrong constant or
 * choice marks the reader as failed while the code runs on, and what was read then counts for
 * nothing. Signed structures are written as to_be_signed() gives them, with the signature behind.
 */
#include "voice/mls/messages.h"

#include <algorithm>

namespace voice::mls {
namespace {

constexpr uint16_t ADD = 1, REMOVE = 3;
constexpr uint8_t BY_REFERENCE = 2;
constexpr uint8_t PROPOSAL = 2, COMMIT = 3;

template <std::unsigned_integral Number> void expect(Reader& reader, Number wanted) {
  reader.require(reader.number<Number>() == wanted);
}

// One of the values from 1 to `last`.
template <class Enum> Enum read_choice(Reader& reader, Enum last) {
  const uint8_t number = reader.number<uint8_t>();
  // A number out of range, such as 0, is still cast below, but by then the reader has failed.
  reader.require(number >= 1 && number <= last);
  return Enum(number);
}

// Member and external senders have a number on the wire: a leaf, or a place in the group's list of
// external senders. Reading and writing both ask here, so that they agree.
bool has_index(const Sender& sender) {
  return sender.type == Sender::Member || sender.type == Sender::External;
}

void write_signed(Writer& writer, const auto& structure) {
  writer.bytes += to_be_signed(structure);
  write(writer, structure.signature);
}

}

// Gives the first of that type, or null. The pointer leads into the list and lasts as long as the
// list is left alone.
const std::string* find_extension(const Extensions& extensions, uint16_t type) {
  const auto found = std::ranges::find(extensions, type, &Extension::type);
  return found == extensions.end() ? nullptr : &found->content;
}

void read(Reader& reader, Extension& extension) {
  read_each(reader, extension.type, extension.content);
}

// The credential's type isn't kept, since write() can put back the one there is.
void read(Reader& reader, Credential& credential) {
  expect(reader, BASIC_CREDENTIAL);
  read(reader, credential.identity);
}

void read(Reader& reader, ExternalSender& sender) {
  read_each(reader, sender.signature_key, sender.credential);
}

// The source decides what follows it: 1 has the two times, 3 the parent hash, and 2 neither. A
// field that isn't there keeps its default.
void read(Reader& reader, LeafNode& leaf) {
  Capabilities& can = leaf.capabilities;
  read_each(reader, leaf.encryption_key, leaf.signature_key, leaf.credential);
  read_each(reader, can.versions, can.cipher_suites, can.extensions, can.proposals, can.credentials);
  leaf.source = read_choice(reader, LeafNode::FromCommit);
  if (leaf.source == LeafNode::FromKeyPackage) read_each(reader, leaf.not_before, leaf.not_after);
  if (leaf.source == LeafNode::FromCommit) read(reader, leaf.parent_hash);
  read_each(reader, leaf.extensions, leaf.signature);
}

void read(Reader& reader, ParentNode& node) {
  read_each(reader, node.encryption_key, node.parent_hash, node.unmerged_leaves);
}

void read(Reader& reader, KeyPackage& package) {
  expect(reader, VERSION);
  read_each(reader, package.cipher_suite, package.init_key, package.leaf, package.extensions, package.signature);
}

void read(Reader& reader, Proposal& proposal) {
  const uint16_t type = reader.number<uint16_t>();
  reader.require(type == ADD || type == REMOVE);
  // An unknown type is read as a Remove, which doesn't count, as the reader has failed.
  if (type == ADD)
    read(reader, proposal.emplace<Add>().key_package);
  else
    read(reader, proposal.emplace<Remove>().leaf);
}

void read(Reader& reader, HpkeCiphertext& sealed) {
  read_each(reader, sealed.kem_output, sealed.ciphertext);
}

void read(Reader& reader, UpdatePathNode& node) {
  read_each(reader, node.encryption_key, node.encrypted_path_secret);
}

void read(Reader& reader, UpdatePath& path) {
  read_each(reader, path.leaf, path.nodes);
}

void read(Reader& reader, Commit& commit) {
  // The length in front counts bytes, not entries, so the list gets a reader of its own that runs
  // until they are used up.
  Reader proposals(reader.opaque());
  while (proposals.has_more()) {
    expect(proposals, BY_REFERENCE);
    read(proposals, commit.references.emplace_back());
  }
  // The inner reader's failure is its own and has to be handed on, or a bad list would pass.
  reader.require(!proposals.failed());
  read(reader, commit.path);
}

void read(Reader& reader, GroupContext& context) {
  expect(reader, VERSION);
  read_each(reader, context.cipher_suite, context.group_id, context.epoch, context.tree_hash,
            context.confirmed_transcript_hash, context.extensions);
}

void read(Reader& reader, FramedContent& content) {
  read_each(reader, content.group_id, content.epoch);
  content.sender.type = read_choice(reader, Sender::NewMemberCommit);
  if (has_index(content.sender)) read(reader, content.sender.index);
  read(reader, content.authenticated_data);
  const uint8_t type = reader.number<uint8_t>();
  reader.require(type == PROPOSAL || type == COMMIT);
  if (type == PROPOSAL)
    read(reader, content.body.emplace<Proposal>());
  else
    read(reader, content.body.emplace<Commit>());
}

// Which tags follow depends on the content, so that is read first: a member's commit has both, a
// member's proposal the membership tag, and an external sender's proposal neither.
void read(Reader& reader, PublicMessage& message) {
  expect(reader, VERSION);
  expect(reader, PUBLIC_MESSAGE);
  read_each(reader, message.content, message.signature);
  if (std::holds_alternative<Commit>(message.content.body)) read(reader, message.confirmation_tag);
  if (message.content.sender.type == Sender::Member) read(reader, message.membership_tag);
}

void read(Reader& reader, GroupInfo& info) {
  read_each(reader, info.context, info.extensions, info.confirmation_tag, info.signer, info.signature);
}

void read(Reader& reader, EncryptedGroupSecrets& entry) {
  read_each(reader, entry.new_member, entry.secrets);
}

void read(Reader& reader, Welcome& welcome) {
  // A bare one begins with its cipher suite, which is not the version's number.
  read(reader, welcome.cipher_suite);
  // A bare welcome of this suite starts with 00 02, a wrapped one with 00 01 00 03 00 02. In the
  // second case the number just read was the version, and the suite takes its place.
  if (welcome.cipher_suite == VERSION) {
    expect(reader, WELCOME);
    read(reader, welcome.cipher_suite);
  }
  read_each(reader, welcome.secrets, welcome.encrypted_group_info);
}

void write(Writer& writer, const Extension& extension) {
  write_each(writer, extension.type, extension.content);
}

void write(Writer& writer, const Credential& credential) {
  write_each(writer, BASIC_CREDENTIAL, credential.identity);
}

void write(Writer& writer, const ExternalSender& sender) {
  write_each(writer, sender.signature_key, sender.credential);
}

void write(Writer& writer, const LeafNode& leaf) {
  write_signed(writer, leaf);
}

void write(Writer& writer, const ParentNode& node) {
  write_each(writer, node.encryption_key, node.parent_hash, node.unmerged_leaves);
}

void write(Writer& writer, const KeyPackage& package) {
  write_signed(writer, package);
}

void write(Writer& writer, const Proposal& proposal) {
  if (const Add* add = std::get_if<Add>(&proposal))
    write_each(writer, ADD, add->key_package);
  else
    write_each(writer, REMOVE, std::get<Remove>(proposal).leaf);
}

void write(Writer& writer, const HpkeCiphertext& sealed) {
  write_each(writer, sealed.kem_output, sealed.ciphertext);
}

void write(Writer& writer, const UpdatePathNode& node) {
  write_each(writer, node.encryption_key, node.encrypted_path_secret);
}

void write(Writer& writer, const UpdatePath& path) {
  write_each(writer, path.leaf, path.nodes);
}

// The references are gathered first because their length in bytes goes in front: one of 32 bytes
// takes 34 with its type and length, so two make 68.
void write(Writer& writer, const Commit& commit) {
  Writer proposals;
  for (const std::string& reference : commit.references) write_each(proposals, BY_REFERENCE, reference);
  write_each(writer, proposals.bytes, commit.path);
}

void write(Writer& writer, const GroupContext& context) {
  write_each(writer, VERSION, context.cipher_suite, context.group_id, context.epoch, context.tree_hash,
             context.confirmed_transcript_hash, context.extensions);
}

void write(Writer& writer, const FramedContent& content) {
  write_each(writer, content.group_id, content.epoch, uint8_t(content.sender.type));
  if (has_index(content.sender)) write(writer, content.sender.index);
  write(writer, content.authenticated_data);
  if (const Proposal* proposal = std::get_if<Proposal>(&content.body))
    write_each(writer, PROPOSAL, *proposal);
  else
    write_each(writer, COMMIT, std::get<Commit>(content.body));
}

// The conditions are those of read(). A tag that isn't due is left out even if it is set.
void write(Writer& writer, const PublicMessage& message) {
  write_each(writer, VERSION, PUBLIC_MESSAGE, message.content, message.signature);
  if (std::holds_alternative<Commit>(message.content.body)) write(writer, message.confirmation_tag);
  if (message.content.sender.type == Sender::Member) write(writer, message.membership_tag);
}

void write(Writer& writer, const GroupInfo& info) {
  write_signed(writer, info);
}

void write(Writer& writer, const EncryptedGroupSecrets& entry) {
  write_each(writer, entry.new_member, entry.secrets);
}

void write(Writer& writer, const Welcome& welcome) {
  write_each(writer, welcome.cipher_suite, welcome.secrets, welcome.encrypted_group_info);
}

// For a leaf from an update or a commit this is not the whole of what is signed: signed_content()
// in key_package.cpp appends the group and the place.
std::string to_be_signed(const LeafNode& leaf) {
  const Capabilities& can = leaf.capabilities;
  Writer writer;
  write_each(writer, leaf.encryption_key, leaf.signature_key, leaf.credential);
  write_each(writer, can.versions, can.cipher_suites, can.extensions, can.proposals, can.credentials);
  write(writer, uint8_t(leaf.source));
  if (leaf.source == LeafNode::FromKeyPackage) write_each(writer, leaf.not_before, leaf.not_after);
  if (leaf.source == LeafNode::FromCommit) write(writer, leaf.parent_hash);
  write(writer, leaf.extensions);
  // A member of a local variable isn't moved on return unless told to.
  return std::move(writer.bytes);
}

// Includes the leaf's signature, so signing the leaf anew breaks the package's.
std::string to_be_signed(const KeyPackage& package) {
  return encode(VERSION, package.cipher_suite, package.init_key, package.leaf, package.extensions);
}

// Covers the confirmation tag and the signer too, so these must be set before signing.
std::string to_be_signed(const GroupInfo& info) {
  return encode(info.context, info.extensions, info.confirmation_tag, info.signer);
}

}
