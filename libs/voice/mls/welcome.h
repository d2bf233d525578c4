#pragma once

#include <optional>
#include <span>

#include "base/result.h"
#include "voice/mls/messages.h"

// Encrypts and decrypts a welcome (RFC 9420, 12.4.3). Its contents are checked in group.cpp.
namespace voice::mls {

struct Newcomer {
  const KeyPackage* package;
  Secret path_secret;
};

struct OpenedWelcome {
  GroupInfo info;
  Secret joiner;
  std::optional<Secret> path_secret;
};

Welcome seal_welcome(const GroupInfo&, const Secret& joiner, std::span<const Newcomer>);
const EncryptedGroupSecrets* secrets_for(const Welcome&, std::string_view key_package_reference);
Result<OpenedWelcome> open_welcome(const Welcome&, const KeyPackage&, const KeyPair& init);

}
