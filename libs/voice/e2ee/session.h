#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "voice/e2ee/codec.h"
#include "voice/mls/secret.h"
#include "voice/mls/signing_key.h"

// DAVE, version 1: one member's end of a call's MLS group, and the media keys that come from it.
namespace voice::e2ee {

using UserId = uint64_t;
using Users = std::set<UserId>;
using Time = std::chrono::steady_clock::time_point;

struct Commit {
  std::string commit, welcome;  // op 28 holds both in this order; no welcome unless somebody is added
};

// The keys that this member sends with in one epoch. They can't be copied, so that the epoch's frame counter starts
// only once.
class SenderKeys {
 public:
  SenderKeys(SenderKeys&&) = default;
  SenderKeys& operator=(SenderKeys&&) = default;

 private:
  friend class Session;
  SenderKeys(uint64_t number, mls::Secret base)
      : number_(number), base_(std::make_unique<mls::Secret>(std::move(base))) {}

  uint64_t number_;  // counts through all groups of a session
  std::unique_ptr<mls::Secret> base_;
};

// True: the commit says that it follows an epoch above 0, so it founds no group. Nothing else is checked.
bool is_commit_of_running_group(std::string_view commit);

// A function that fails changes nothing. Its error is fit for the user and holds no secret.
class Session {
 public:
  Session(UserId own, uint64_t group, std::shared_ptr<const mls::SigningKey>);
  ~Session();
  Session(Session&&) noexcept;
  Session& operator=(Session&&) noexcept;

  // Forgets the group, key packages and all media keys. With an external sender, founds a group of one at epoch 0.
  void reset();
  Result<void> set_external_sender(std::string_view op25);  // founds that group too; the same one again does nothing
  std::string key_package();                                // the payload of op 26

  // Takes and fully checks all that follows the opcode. Only the `connected` may be added. None: nothing to send.
  Result<std::optional<Commit>> take_proposals(std::string_view op27, const Users& connected);

  // These take what follows the transition id. The new group must be this call's, and have only `admitted` users, each
  // once. The session then decrypts with the new keys, and for 10 s more with the old ones.
  Result<SenderKeys> take_commit(std::string_view, const Users& admitted, Time = Time::clock::now());
  Result<SenderKeys> take_welcome(std::string_view, const Users& admitted, Time = Time::clock::now());
  void send_with(SenderKeys&&);  // ignores keys older than those in use or than the last reset

  std::optional<uint64_t> epoch() const;    // none: no group; 0: the own group of one
  std::vector<UserId> members() const;      // in the order of their leaves
  bool is_ready() const;                    // a commit or welcome was taken since the last reset
  bool can_send() const;                    // and send_with() was called
  std::string epoch_authenticator() const;  // equal for all who are in the same epoch

  Result<std::string> encrypt(Codec, std::string_view frame);
  Result<std::string> decrypt(UserId sender, std::string_view frame, Time = Time::clock::now());

 private:
  std::unique_ptr<struct SessionState> state_;
};

}
