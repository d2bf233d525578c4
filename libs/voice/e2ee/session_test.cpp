/*
 * Runs several members' sessions against each other in memory and checks which handshake messages
 * they accept, refuse or leave unanswered. The shared fixture stops once a commit has been made
 * but nobody has taken it, so a test decides who moves to the next epoch and when. Taking a commit
 * and starting to send with its keys are separate steps, and the first tests turn on the gap
 * between them. Several tests end with a valid message, to show that earlier refusals left the
 * session's state alone.
 */
#include <doctest/doctest.h>

#include "voice/e2ee/circle_test.h"

namespace voice::e2ee {
namespace {

using namespace std::chrono_literals;

// A success reads as "none", so comparing with an expected reason also fails when nothing was
// refused.
std::string refusal(const auto& result) {
  return result ? "none" : result.error().text;
}

// Users 1 and 2 are a group; 3 is proposed, and 1 has answered.
struct Growing : Circle {
  // Both members must see the proposal for 3: user 1 makes the commit from it, and user 2 needs it
  // to resolve the reference that the commit carries.
  Growing() {
    change(add(2).message);
    third = add(3);
    commit = *answer(1, third.message).value();
    answer(2, third.message).value();
  }

  Result<std::optional<Commit>> answer(UserId user, std::string_view proposals) {
    return sessions.at(user).take_proposals(append_proposals(proposals), users);
  }
  std::string say(UserId user) { return sessions.at(user).encrypt(Codec::Opus, "a word").value(); }

  Session& ana = sessions.at(1);
  mls::SignedProposal third;
  Commit commit;
};

}

TEST_CASE_FIXTURE(Growing, "e2ee: old keys send until the transition, and open frames for 10 s") {
  Session &ben = (*this)[2], &cleo = (*this)[3];
  const Time now = Time::clock::now();
  // Ana is in the new epoch now, but her new sending keys are only handed back here. She goes on
  // encrypting with the old ones until send_with gets these.
  SenderKeys keys = ana.take_commit(commit.commit, users, now).value();
  REQUIRE(cleo.take_welcome(commit.welcome, users, now));
  CHECK_FALSE(cleo.encrypt(Codec::Opus, "too early"));
  CHECK(ben.decrypt(1, say(1)) == "a word");  // Ben is slow

  REQUIRE(ben.take_commit(commit.commit, users, now));
  // The limit is inclusive: a frame under the old keys still opens 10 s after Ben took the commit,
  // and no longer at 11 s.
  CHECK(ben.decrypt(1, say(1), now + 10s));
  CHECK_FALSE(ben.decrypt(1, say(1), now + 11s));
  // Cleo joined by the welcome and never had the keys of the epoch before it.
  CHECK_FALSE(cleo.decrypt(1, say(1)));

  ana.send_with(std::move(keys));
  const std::string frame = say(1);
  CHECK_FALSE(frame.contains("a word"));
  // Frames are bound to their sender: one that Ana sent does not open as Cleo's.
  CHECK_FALSE(ben.decrypt(3, frame));
  CHECK(ben.decrypt(1, frame) == "a word");
  CHECK(cleo.decrypt(1, frame) == "a word");
  CHECK(cleo.members() == std::vector<UserId>{1, 2, 3});
}

TEST_CASE_FIXTURE(Growing, "e2ee: keys never go backwards, start twice or outlive a reset") {
  SenderKeys older = ana.take_commit(commit.commit, users).value();
  // Ana has entered the next epoch, and a proposal has to name the epoch its receiver is in.
  ++epoch;
  // Leaf 1 is Ben's, as the founder has leaf 0. A commit that only removes has nobody to welcome.
  const auto removal = answer(1, mls::propose_remove(server, at(), 1).message).value().value();
  CHECK(removal.welcome.empty());
  SenderKeys newer = ana.take_commit(removal.commit, users).value();
  SUBCASE("in one group") {
    ana.send_with(std::move(newer));
    const std::string first = say(1);
    ana.send_with(std::move(older));
    ana.send_with(std::move(newer));
    // The fourth byte from the end goes from 1 to 2 between the two frames. Had the older keys
    // been taken up, or the newer ones started afresh, it would not have moved on by one.
    CHECK(first.ends_with("\x01\x0C\xFA\xFA"));
    CHECK(say(1).ends_with("\x02\x0C\xFA\xFA"));
    CHECK_FALSE(ana.decrypt(2, say(2)));  // a removed member is no longer heard
  }
  SUBCASE("after a reset") {
    ana.reset();
    // These keys were made before the reset, so handing them over late must not let the session
    // send again.
    ana.send_with(std::move(newer));
    CHECK_FALSE(ana.can_send());
    CHECK(ana.epoch() == 0);
    CHECK(ana.members() == std::vector<UserId>{1});
  }
}

TEST_CASE_FIXTURE(Growing, "e2ee: a damaged commit or welcome, or one with a stranger, changes nothing") {
  Session &ben = (*this)[2], &cleo = (*this)[3];
  // Flips one bit at a given tenth of the message. With 200 bytes, the loop's 0, 3, 6 and 9 hit
  // bytes 0, 60, 120 and 180. The copy is by value, so the fixture's commit stays intact for the
  // end of the test.
  const auto damaged = [](std::string bytes, int tenth) {
    bytes[bytes.size() * tenth / 10] ^= 1;
    return bytes;
  };
  for (int tenth = 0; tenth < 10; tenth += 3) {
    CHECK(refusal(ben.take_commit(damaged(commit.commit, tenth), users)) == "DAVE commit validation failed");
    CHECK(refusal(cleo.take_welcome(damaged(commit.welcome, tenth), users)) == "DAVE welcome validation failed");
  }
  constexpr auto STRANGER = "DAVE group does not match the authenticated call participants";
  // The messages are valid here, but the list of call participants lacks 3 for Ben and 2 for Cleo.
  CHECK(refusal(ben.take_commit(commit.commit, {1, 2})) == STRANGER);
  CHECK(refusal(cleo.take_welcome(commit.welcome, {1, 3})) == STRANGER);
  // Cleo is not in the group yet and has made no commit herself, so there is nothing of hers that
  // this one could match.
  CHECK(refusal(cleo.take_commit(commit.commit, users)) ==
        "Initial DAVE commit differs from the locally proposed commit");

  CHECK(ben.take_commit(commit.commit, users));
  // A welcome is read with the MLS message header as well as bare.
  CHECK(cleo.take_welcome(mls::encode(mls::VERSION, mls::WELCOME) + commit.welcome, users));
  CHECK(ben.epoch_authenticator() == cleo.epoch_authenticator());
  // Both have moved on, so the same message a second time is refused.
  CHECK_FALSE(ben.take_commit(commit.commit, users));
  CHECK_FALSE(cleo.take_welcome(commit.welcome, users));
}

TEST_CASE("e2ee: a welcome into another call's or another server's group is refused") {
  Circle circle;
  const auto key = std::make_shared<const mls::SigningKey>(mls::SigningKey::generate());
  for (const bool is_other_call : {true, false}) {
    // When true, the guest expects a different group but the right server. When false, the group
    // is right, but the guest was told of another external sender. So one thing is wrong at a
    // time.
    Session guest(2, Circle::GROUP + is_other_call, key);
    guest.set_external_sender(mls::external_sender(is_other_call ? circle.server : *key)).value();
    const auto add = mls::propose_add(circle.server, circle.at(), guest.key_package());
    const auto commit = circle.arrive(1).take_proposals(append_proposals(add.message), {1, 2});
    CHECK_FALSE(guest.take_welcome(commit.value()->welcome, {1, 2}));
  }
}

TEST_CASE_FIXTURE(Growing, "e2ee: bad proposals are refused with their reason") {
  const std::string stranger = add(4).message;
  // With 4 gone from the users, the proposal would bring in somebody who is not in the call.
  users.erase(4);
  std::string too_many;
  // The messages together must stay shorter than the 65537 bytes of the first case, or the size
  // would be refused before the count.
  for (int i = 0; i < 257; ++i) too_many += mls::propose_remove(server, at(), 1).message;
  // The fourth payload gives its length explicitly, because it begins with a zero byte that would
  // otherwise end the string.
  const std::pair<std::string, std::string> CASES[] = {
      {std::string(65537, 0), "DAVE proposals exceed the signaling budget"},
      {"", "Truncated DAVE proposal"},
      {"\x02", "Unsupported DAVE proposal operation"},
      {std::string("\0\x40\x01x", 4), "Invalid DAVE proposal vector"},
      {append_proposals(too_many), "Too many DAVE proposals"},
      {append_proposals("junk"), "Invalid MLS proposal message"},
      {append_proposals(mls::encode(mls::VERSION, mls::WELCOME) + commit.welcome),
       "DAVE requires external public proposals"},
      {append_proposals(commit.commit), "DAVE proposal was not sent by the external sender"},
      {append_proposals(stranger), "DAVE proposal validation failed"},
      {append_proposals(mls::propose_remove(mls::SigningKey::generate(), at(), 1).message),
       "DAVE proposal validation failed"},
      {append_proposals(mls::propose_remove(server, {at().id, 7}, 1).message), "DAVE proposal validation failed"},
  };
  for (const auto& [payload, text] : CASES) CHECK(refusal(ana.take_proposals(payload, users)) == text);
  // After all these refusals, the commit Ana made earlier can still be taken.
  CHECK(ana.take_commit(commit.commit, users));
}

TEST_CASE_FIXTURE(Growing, "e2ee: what needs no answer gets none") {
  CHECK(ana.set_external_sender(mls::external_sender(server)));
  // The external sender may be repeated but not replaced.
  CHECK_FALSE(ana.set_external_sender(mls::external_sender(mls::SigningKey::generate())));
  // An empty optional inside a successful result means there is nothing to send, which differs
  // from a refusal. An unknown reference revokes nothing, and user 3, not being in the group yet,
  // has no commit to make.
  CHECK_FALSE(ana.take_proposals(revoke_proposals({"unknown"}), users).value());
  CHECK_FALSE(answer(3, mls::propose_remove(server, at(), 1).message).value());
  CHECK(ana.take_commit(commit.commit, users));
}

TEST_CASE_FIXTURE(Growing, "e2ee: revoking leaves a commit of the rest, with its welcome, or none") {
  const auto removal = mls::propose_remove(server, at(), 1);
  // This commit covers both pending proposals, the add of 3 and the removal, hence the welcome.
  // Revoking the removal makes Ana commit anew to the add alone.
  CHECK_FALSE(answer(1, removal.message).value()->welcome.empty());
  const Commit rest = ana.take_proposals(revoke_proposals({removal.reference}), users).value().value();
  CHECK((*this)[3].take_welcome(rest.welcome, users));
  CHECK_FALSE(ana.take_proposals(revoke_proposals({third.reference}), users).value());
  // Its only proposal has been revoked, so the commit is void even for the one who made it.
  CHECK_FALSE(ana.take_commit(rest.commit, users));
}

}
