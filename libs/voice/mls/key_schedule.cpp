/*
 * Derives an epoch's secrets from the last epoch's init secret, the commit secret and the new
 * context, and keeps the running hash of commits that is part of that context. For a commit the
 * confirmed hash comes first, then the secrets, the confirmation tag made with them, and the
 * interim hash.
 */
#include "voice/mls/key_schedule.h"

namespace voice::mls {

// The context is that of the epoch being entered, with its new tree hash and transcript hash.
Secret joiner_secret(const Secret& init, const Secret& commit_secret, const GroupContext& context) {
  return expand_with_label(extract(init, commit_secret), "joiner", encode(context), HASH_SIZE);
}

Secret welcome_secret(const Secret& joiner, const Secret& psk) {
  return derive_secret(extract(joiner, psk), "welcome");
}

EpochSecrets epoch_secrets(const Secret& joiner, const GroupContext& context, const Secret& psk) {
  const Secret epoch = expand_with_label(extract(joiner, psk), "epoch", encode(context), HASH_SIZE);
  return {.init = derive_secret(epoch, "init"),
          .exporter = derive_secret(epoch, "exporter"),
          .confirmation_key = derive_secret(epoch, "confirm"),
          .membership_key = derive_secret(epoch, "membership"),
          .authenticator = derive_secret(epoch, "authentication")};
}

Secret export_secret(const EpochSecrets& secrets, std::string_view label, std::string_view context, size_t size) {
  return expand_with_label(derive_secret(secrets.exporter, label), "exported", hash(context), size);
}

// Leaves out the confirmation tag, which is made from this hash; the interim hash adds it for the
// next commit.
std::string confirmed_transcript_hash(std::string_view interim_before, const PublicMessage& commit) {
  return hash(std::string(interim_before) + encode(PUBLIC_MESSAGE, commit.content, commit.signature));
}

std::string interim_transcript_hash(std::string_view confirmed, std::string_view confirmation_tag) {
  return hash(std::string(confirmed) + encode(confirmation_tag));
}

}
