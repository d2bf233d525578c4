#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <type_traits>

#include "base/result.h"

namespace decoding {

// Between the client and a decoder, which are of the same build: memory that both see, and a socket by which each tells
// the other that it is its turn to read there and then to write. The client copies what it takes before it looks at it.
class Wire {
 public:
  struct End {
    int socket = -1, memory = -1;
  };
  static Result<End> make(int& other_socket);  // the memory serves both ends

  explicit Wire(End);  // takes both over
  Wire(const Wire&) = delete;
  ~Wire();

  // True once the other side is gone, or what was put or taken can't be. From then on all that is taken is empty: one
  // look at the end suffices.
  bool is_broken() const { return is_broken_; }
  void give_up() { is_broken_ = true; }
  bool is_closed() const;  // the other side has gone meanwhile

  // Whoever has the turn takes all that was put, and then puts the answer in its place.
  void pass_turn();
  void wait_for_turn();
  void clear();  // gives the memory back to the system until more is put; between two jobs

  template <class T> void put(const T& value) {
    static_assert(std::is_trivially_copyable_v<T>);
    write(&value, sizeof value);
  }
  template <class List> void put_list(const List& list) {
    put(uint64_t(list.size()));
    write(list.data(), list.size() * sizeof *list.data());
  }

  template <class T> T take() {
    static_assert(std::is_trivially_copyable_v<T>);
    T value{};
    read(&value, sizeof value);
    return value;
  }
  std::string_view take_view();  // of a list of bytes, where it lies: only for those who trust the other side
  template <class List> List take_list(size_t most) {
    List list;
    take_list(list, most);
    return list;
  }
  template <class List> void take_list(List& into, size_t most) {
    static_assert(std::is_trivially_copyable_v<typename List::value_type>);
    const auto count = take<uint64_t>();
    if (count > most) give_up();
    into.resize(is_broken_ ? 0 : count);
    read(into.data(), into.size() * sizeof *into.data());
  }

 private:
  void write(const void* bytes, size_t size);
  void read(void* bytes, size_t size);
  char* next(size_t& at, size_t size);  // null: there is no room

  const int socket_;
  char* memory_ = nullptr;
  size_t read_ = 0, written_ = 0;  // in this turn
  bool is_broken_ = false;
};

}
