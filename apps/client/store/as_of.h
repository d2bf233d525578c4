#pragma once

#include <cstdint>

namespace store {

class Store;

// How old it is what the store is told. Nothing writes the store without one, and the store takes only what is newer
// than what it has.
class AsOf {
 public:
  static AsOf now() { return {Kind::Now, 0}; }                   // the gateway tells it
  static AsOf asked(const Store&);                               // noted with a question, for its answer
  static AsOf before_everything() { return {Kind::Before, 0}; }  // it was kept on disk
  static AsOf mine() { return {Kind::Mine, 0}; }                 // I change it, and the gateway is still to tell of it
  static AsOf taken_back(const Store&);                          // noted with such a change, for its undo

  bool is_now() const { return kind_ == Kind::Now; }

 private:
  friend struct Dates;
  friend struct Writer;
  enum class Kind : uint8_t { Now, Asked, Before, Mine, TakenBack };
  AsOf(Kind kind, uint32_t moment) : kind_(kind), moment_(moment) {}

  Kind kind_;
  uint32_t moment_;  // of the question or the change
};

// Around a change of mine that shows early, until it is refused or the gateway has caught up with it. What the gateway
// tells of the same thing meanwhile counts only then: my notifications for a server, and the roles of a member.
void begin_change(Store&);
void end_change(Store&);

}
