#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "base/result.h"

// Secrets of this user, kept by the desktop. If it keeps none, they last as long as this process. Any thread.
namespace secret_store {

// `server`: the server for which the secret is. It is only found with the same one.
struct Entry {
  std::string name;
  std::string server{};
};

// The desktop refused to keep a secret. A new secret then lasts only for this run, unless the desktop takes it later;
// an old one is still there.
struct Refusal : base::Error {
  std::string missing_package{};  // the Debian package that would keep secrets; empty: none is missing
  bool is_final = false;          // the secrets were unlocked, so the user may have said no
};

// Why a secret wasn't found. Only None means that there is none; after the others, it may be found later.
enum class WhyMissing : uint8_t { None, Locked, Refused, NoBus };  // NoBus: at present no program keeps secrets

// Whether the desktop may ask the user. User: even for the password of locked secrets, as after a login by fingerprint.
// Access: only whether this program may read unlocked ones, which KeePassXC asks once for each.
enum class Ask : uint8_t { User, Access, Nobody };

// These return at once, and are carried out in the order of the calls. The desktop may first ask the user.
using Answer = std::function<void(const Result<void, Refusal>&)>;  // on another thread; again if it is kept later
void keep(const Entry&, const std::string& secret, const Answer& = {});
void forget(const Entry&);
void forget_everywhere(const std::string& name);  // for all servers

// Don't call it on the interface thread.
Result<std::string, WhyMissing> find(const Entry&, Ask = Ask::User);
std::vector<std::string> servers(const std::string& name);  // those for which it is kept
Result<void, WhyMissing>
wait_until_done();  // call it before the process ends. An error: a secret couldn't be forgotten

// A key of this program's own, which isn't worth asking for a password. If there certainly is none yet, `fresh` becomes
// the key.
Result<std::string, WhyMissing> find_key(const Entry&, const std::string& fresh, Ask);

}
