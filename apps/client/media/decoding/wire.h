#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <string_view>
#include <type_traits>

#include "base/result.h"

namespace decoding {

// The connection between the client and a decoder process of the same build: memory that both share, and a socket. They
// take turns: one side reads what the other has written, writes an answer, and passes the turn on through the socket.
// The client copies data out of the shared memory before it checks it, except for the pixels of a call's video.
class Wire {
 public:
  struct End {
    int socket = -1, memory = -1;
  };
  // Both ends use the same memory. This one waits no longer than that for its turn.
  static Result<End> make(int& other_socket, std::chrono::seconds longest_wait = std::chrono::seconds(60));

  explicit Wire(End);  // takes ownership of both file descriptors
  Wire(const Wire&) = delete;
  ~Wire();

  // True once the other side is gone, or something couldn't be put or taken. From then on, everything that is taken is
  // empty, so it is enough to check this once at the end.
  bool is_broken() const { return is_broken_; }
  void give_up() { is_broken_ = true; }
  bool is_closed() const;  // whether the other side has gone

  // The side whose turn it is takes all that the other has put, and then puts its answer in the same place.
  void pass_turn();
  void wait_for_turn();
  void clear();  // between two jobs: gives the memory back to the system until more is put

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
  std::string_view take_view();  // a list of bytes, not copied, so the other side can still change them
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
