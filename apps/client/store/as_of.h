#pragma once

#include <cstdint>
#include <functional>

namespace store {

class Store;

// Ordering by time. An AsOf says how old the information is that the store is given. Nothing writes the store without
// one, and the store takes only what is newer than what it has. An example, with the moments that the store counts:
//
//   7: I open Ben's profile. asked() notes this moment with the question.
//   8: The gateway reports that Ben is now called Benno. This is now(), which is taken, and dates his name.
//   9: The profile arrives. As of 7 he was "Ben", but his name has the date 8, so he stays "Benno". Nothing newer is
//      known of his roles: they are taken.
//
// A nickname that I give him myself is mine(), and shows at once. It stays until end_change(), whatever arrives. Then
// the store hears again what the gateway has reported of his nickname meanwhile, since the gateway has the last word.
class AsOf {
 public:
  static AsOf now() { return {Kind::Now, 0}; }                   // the gateway reports it
  static AsOf asked(const Store&);                               // made when asking, for the answer
  static AsOf before_everything() { return {Kind::Before, 0}; }  // it was kept on disk
  static AsOf mine() { return {Kind::Mine, 0}; }                 // a change of mine, not yet reported by the gateway
  static AsOf taken(Store&, uint32_t change);                    // the service's answer to such a change
  static AsOf taken_back(const Store&);                          // made before such a change, for its undo

  // For records of other people in the answer to a change of mine: the change didn't touch them, so the answer counts
  // like any other there.
  AsOf of_others() const { return kind_ == Kind::Mine || kind_ == Kind::Taken ? AsOf(Kind::Asked, moment_) : *this; }

  bool is_now() const { return kind_ == Kind::Now; }
  bool is_heard_again() const { return kind_ == Kind::Again; }
  bool is_before_everything() const { return kind_ == Kind::Before; }
  bool is_taken_back() const { return kind_ == Kind::TakenBack; }

 private:
  friend struct Dates;
  friend struct Writer;
  friend void hear(Store&, std::function<void(AsOf)> dispatch);
  enum class Kind : uint8_t { Now, Again, Asked, Before, Mine, Taken, TakenBack };
  AsOf(Kind kind, uint32_t moment) : kind_(kind), moment_(moment) {}

  Kind kind_;
  uint32_t moment_;  // of the question, the change or the dispatch
};

// A change of mine lasts from its request until it is refused or the gateway has caught up with it. What it has
// written, early or from its answer, stays until then.
uint32_t begin_change(Store&);  // returns the change's number
void end_change(Store&, uint32_t change);
bool has_written(const Store&, uint32_t change);
void set_my_changes_aside(Store&, bool);  // while they are taken off the store, they hold back no dispatch

// Handles a dispatch that says how something is now. What it says about things that I am changing is heard again when
// those changes have ended, so that the gateway has the last word.
void hear(Store&, std::function<void(AsOf)> dispatch);

}
