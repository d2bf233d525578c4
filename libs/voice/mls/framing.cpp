/*
 * Computes the signatures, membership tags and references of public messages over one shared
 * encoding, so that signer and verifier cover the same bytes.
 */
#include "voice/mls/framing.h"

#include "voice/mls/crypto.h"
#include "voice/mls/signing_key.h"

namespace voice::mls {
namespace {

constexpr std::string_view LABEL = "FramedContentTBS";

std::string signed_content(const FramedContent& content, const GroupContext& context) {
  // For a member, the context ties the signature to the state of one epoch. Others sign without
  // it.
  return encode(VERSION, PUBLIC_MESSAGE, content) + (content.sender.type == Sender::Member ? encode(context) : "");
}

}

// Both tags stay empty; the caller fills them in once the next epoch is known.
PublicMessage sign(FramedContent content, const SigningKey& key, const GroupContext& context) {
  std::string signature = key.sign(LABEL, signed_content(content, context));
  return {.content = std::move(content), .signature = std::move(signature)};
}

bool is_signed_by(const PublicMessage& message, std::string_view signature_key, const GroupContext& context) {
  return verify(signature_key, LABEL, signed_content(message.content, context), message.signature);
}

std::string membership_tag(const PublicMessage& message, const Secret& membership_key, const GroupContext& context) {
  std::string covered = signed_content(message.content, context) + encode(message.signature);
  // The confirmation tag of a commit must be set before this is called, or the receivers compute
  // another membership tag.
  if (std::holds_alternative<Commit>(message.content.body)) covered += encode(message.confirmation_tag);
  return mac(membership_key, covered);
}

std::string proposal_reference(const PublicMessage& message) {
  // The signature is covered too, so the reference stands for this signed message and not just for
  // its content.
  return reference_hash("MLS 1.0 Proposal Reference", encode(PUBLIC_MESSAGE, message.content, message.signature));
}

}
