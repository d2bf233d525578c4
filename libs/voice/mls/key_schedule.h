#pragma once

#include <string>
#include <string_view>

#include "voice/mls/crypto.h"
#include "voice/mls/messages.h"

// From one epoch's secrets to the next one's (RFC 9420, 8). A call has no pre-shared keys: their secret is zero.
namespace voice::mls {

struct EpochSecrets {
  Secret init, exporter, confirmation_key, membership_key, authenticator;
};

Secret joiner_secret(const Secret& init, const Secret& commit_secret, const GroupContext&);
Secret welcome_secret(const Secret& joiner, const Secret& psk = zero_secret());
EpochSecrets epoch_secrets(const Secret& joiner, const GroupContext&, const Secret& psk = zero_secret());
Secret export_secret(const EpochSecrets&, std::string_view label, std::string_view context, size_t size);

std::string confirmed_transcript_hash(std::string_view interim_before, const PublicMessage& commit);
std::string interim_transcript_hash(std::string_view confirmed, std::string_view confirmation_tag);

}
