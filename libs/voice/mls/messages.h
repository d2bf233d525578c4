#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "voice/mls/hpke.h"
#include "voice/mls/wire.h"

// The structures of RFC 9420 that a call needs, by the RFC's names. What is read is written back byte for byte, so
// hashes and signatures are taken over what is written. Other proposals and credentials than these can't be read.
namespace voice::mls {

inline constexpr uint16_t VERSION = 1, CIPHER_SUITE = 2, BASIC_CREDENTIAL = 1;
inline constexpr uint16_t PUBLIC_MESSAGE = 1, PRIVATE_MESSAGE = 2, WELCOME = 3, GROUP_INFO = 4, KEY_PACKAGE = 5;
inline constexpr uint16_t RATCHET_TREE = 2, EXTERNAL_SENDERS = 5;

using LeafIndex = uint32_t;

struct Extension {
  uint16_t type = 0;
  std::string content;
};
using Extensions = std::vector<Extension>;
const std::string* find_extension(const Extensions&, uint16_t type);

struct Credential {
  std::string identity;
  bool operator==(const Credential&) const = default;
};

struct ExternalSender {
  std::string signature_key;
  Credential credential;
  bool operator==(const ExternalSender&) const = default;
};

struct Capabilities {
  std::vector<uint16_t> versions, cipher_suites, extensions, proposals, credentials;
};

struct LeafNode {
  enum Source : uint8_t { FromKeyPackage = 1, FromUpdate, FromCommit };

  std::string encryption_key, signature_key;
  Credential credential;
  Capabilities capabilities;
  Source source = FromKeyPackage;
  uint64_t not_before = 0, not_after = UINT64_MAX;  // from a key package
  std::string parent_hash;                          // from a commit
  Extensions extensions;
  std::string signature;
};

struct ParentNode {
  std::string encryption_key, parent_hash;
  std::vector<LeafIndex> unmerged_leaves;
};

struct KeyPackage {
  uint16_t cipher_suite = CIPHER_SUITE;
  std::string init_key;
  LeafNode leaf;
  Extensions extensions;
  std::string signature;
};

struct Add {
  KeyPackage key_package;
};
struct Remove {
  LeafIndex leaf = 0;
};
using Proposal = std::variant<Add, Remove>;

struct UpdatePathNode {
  std::string encryption_key;
  std::vector<HpkeCiphertext> encrypted_path_secret;
};
struct UpdatePath {
  LeafNode leaf;
  std::vector<UpdatePathNode> nodes;
};

struct Commit {
  std::vector<std::string> references;  // a proposal by value can't be read
  std::optional<UpdatePath> path;
};

struct GroupContext {
  uint16_t cipher_suite = CIPHER_SUITE;
  std::string group_id;
  uint64_t epoch = 0;
  std::string tree_hash, confirmed_transcript_hash;
  Extensions extensions;
};

struct Sender {
  enum Type : uint8_t { Member = 1, External, NewMemberProposal, NewMemberCommit };

  Type type = Member;
  uint32_t index = 0;
  bool operator==(const Sender&) const = default;
};

struct FramedContent {
  std::string group_id;
  uint64_t epoch = 0;
  Sender sender;
  std::string authenticated_data;
  std::variant<Proposal, Commit> body;
};

// Read and written as an MLSMessage, behind version and wire format.
struct PublicMessage {
  FramedContent content;
  std::string signature;
  std::string confirmation_tag;  // of a commit
  std::string membership_tag;    // from a member
};

struct GroupInfo {
  GroupContext context;
  Extensions extensions;
  std::string confirmation_tag;
  LeafIndex signer = 0;
  std::string signature;
};

struct EncryptedGroupSecrets {
  std::string new_member;  // the reference of a key package
  HpkeCiphertext secrets;
};

// Written bare; read bare or as an MLSMessage.
struct Welcome {
  uint16_t cipher_suite = CIPHER_SUITE;
  std::vector<EncryptedGroupSecrets> secrets;
  std::string encrypted_group_info;
};

void read(Reader&, Extension&);
void read(Reader&, Credential&);
void read(Reader&, ExternalSender&);
void read(Reader&, LeafNode&);
void read(Reader&, ParentNode&);
void read(Reader&, KeyPackage&);
void read(Reader&, Proposal&);
void read(Reader&, HpkeCiphertext&);
void read(Reader&, UpdatePathNode&);
void read(Reader&, UpdatePath&);
void read(Reader&, Commit&);
void read(Reader&, GroupContext&);
void read(Reader&, FramedContent&);
void read(Reader&, PublicMessage&);
void read(Reader&, GroupInfo&);
void read(Reader&, EncryptedGroupSecrets&);
void read(Reader&, Welcome&);

void write(Writer&, const Extension&);
void write(Writer&, const Credential&);
void write(Writer&, const ExternalSender&);
void write(Writer&, const LeafNode&);
void write(Writer&, const ParentNode&);
void write(Writer&, const KeyPackage&);
void write(Writer&, const Proposal&);
void write(Writer&, const HpkeCiphertext&);
void write(Writer&, const UpdatePathNode&);
void write(Writer&, const UpdatePath&);
void write(Writer&, const Commit&);
void write(Writer&, const GroupContext&);
void write(Writer&, const FramedContent&);
void write(Writer&, const PublicMessage&);
void write(Writer&, const GroupInfo&);
void write(Writer&, const EncryptedGroupSecrets&);
void write(Writer&, const Welcome&);

// All but the signature, which these structures end with.
std::string to_be_signed(const LeafNode&);
std::string to_be_signed(const KeyPackage&);
std::string to_be_signed(const GroupInfo&);

}
