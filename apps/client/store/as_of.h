#pragma once

#include <cstdint>

namespace store {

class Store;

// How old it is what the store is told. Nothing writes the store without one, and the store takes only what is newer
// than what it has.
class AsOf {
 public:
  static AsOf now() { return {Kind::Now, 0}; }  // the gateway tells it
  static AsOf asked(const Store&);              // noted with a question, for its answer and for an undo
  static AsOf before_everything() { return {Kind::Before, 0}; }  // it was kept on disk
  static AsOf mine() { return {Kind::Mine, 0}; }                 // my own doing, of which the gateway is still to tell

  bool is_now() const { return kind_ == Kind::Now; }

 private:
  friend struct Dates;
  enum class Kind : uint8_t { Before, Asked, Mine, Now };
  AsOf(Kind kind, uint32_t word) : kind_(kind), word_(word) {}

  Kind kind_;
  uint32_t word_;  // the gateway's last one when the question was sent
};

}
