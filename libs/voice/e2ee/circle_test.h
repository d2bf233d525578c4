#pragma once

#include <map>

#include "voice/e2ee/proposals.h"
#include "voice/e2ee/session.h"
#include "voice/mls/delivery.h"

namespace voice::e2ee {

// Sessions in one call, whose server is played by hand. User 1 is there from the start.
struct Circle {
  static constexpr uint64_t GROUP = 0x0102030405060708;

  Circle() { arrive(1); }

  Session& operator[](UserId user) { return sessions.at(user); }
  mls::GroupAt at() const { return {mls::encode(GROUP), epoch}; }

  Session& arrive(UserId user) {
    const auto key = std::make_shared<const mls::SigningKey>(mls::SigningKey::generate());
    Session& session = sessions.insert_or_assign(user, Session(user, GROUP, key)).first->second;
    session.set_external_sender(mls::external_sender(server)).value();
    users.insert(user);
    return session;
  }

  mls::SignedProposal add(UserId user) { return mls::propose_add(server, at(), arrive(user).key_package()); }

  // All members take the proposals, the commit of `committer` wins, and all send with the new keys.
  void change(std::string_view proposals, UserId committer = 1) {
    Commit won;
    for (auto& [user, session] : sessions)
      if (user == committer || session.is_ready()) {
        const Commit made = session.take_proposals(append_proposals(proposals), users).value().value();
        if (user == committer) won = made;
      }
    for (auto& [user, session] : sessions) {
      const bool is_member = user == committer || session.is_ready();
      session.send_with(
          (is_member ? session.take_commit(won.commit, users) : session.take_welcome(won.welcome, users)).value());
    }
    ++epoch;
  }

  const mls::SigningKey server = mls::SigningKey::generate();
  std::map<UserId, Session> sessions;
  Users users;
  uint64_t epoch = 0;
};

}
