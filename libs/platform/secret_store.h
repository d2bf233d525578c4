#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "base/result.h"

// Secrets of this user, kept by the desktop. Without its help they last as long as this process. Any thread.
namespace secret_store {

// `server`: whom the secret is for. It is found only for the same one.
struct Entry {
  std::string name;
  std::string server{};
};

// A new secret lasts for this run only, unless the desktop takes it by then; an old one is still there.
struct Refusal : base::Error {
  std::string missing_package{};  // of Debian, which would keep secrets; empty: none is missing
  bool is_final = false;          // the secrets were open, so their user may have said no
};

// Why a secret isn't here. Only None says that there is none; behind the others it may lie, and be found later.
enum class Unfound : uint8_t { None, Locked, Refused, NoBus };  // NoBus: nobody keeps secrets on this desktop now

// For the password of secrets that are locked, as after a login by fingerprint. Access: only whether this program may
// have open ones, as KeePassXC wants to know, and once for each.
enum class Ask : uint8_t { User, Access, Nobody };

// These return at once and are done in this order. The desktop may first ask the user.
using Answer = std::function<void(const Result<void, Refusal>&)>;  // on another thread; again if it is taken later
void keep(const Entry&, const std::string& secret, const Answer& = {});
void forget(const Entry&);
void forget_everywhere(const std::string& name);  // whatever server it is for

// Never on the interface thread.
Result<std::string, Unfound> find(const Entry&, Ask = Ask::User);
std::vector<std::string> servers(const std::string& name);  // for which it is kept
Result<void, Unfound> wait_until_done();  // before the process ends. An error: what was to be forgotten is still there

// A key of this program's own, which is worth no password. `fresh` becomes the key where there certainly is none yet.
Result<std::string, Unfound> find_key(const Entry&, const std::string& fresh, Ask);

}
