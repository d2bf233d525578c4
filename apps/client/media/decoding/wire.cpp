#include "media/decoding/wire.h"

#include <cerrno>
#include <cstring>

#include <fcntl.h>
#include <poll.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <unistd.h>

namespace decoding {
namespace {

constexpr size_t ROOM = 260 << 20;  // for the largest picture and a little more; the system only provides what is used

}

Result<Wire::End> Wire::make(int& other_socket, std::chrono::seconds longest_wait) {
  const timeval wait{.tv_sec = longest_wait.count(), .tv_usec = 0};
  const int memory = memfd_create("talverno-picture", MFD_CLOEXEC | MFD_ALLOW_SEALING);
  int ends[2];
  const bool is_made = memory >= 0 && ftruncate(memory, ROOM) == 0 &&
                       fcntl(memory, F_ADD_SEALS, F_SEAL_SHRINK | F_SEAL_GROW) == 0 &&  // it can't shrink under us
                       socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) == 0;
  if (!is_made) {
    const base::Error error{std::strerror(errno)};
    if (memory >= 0) close(memory);
    return std::unexpected(error);
  }
  setsockopt(ends[0], SOL_SOCKET, SO_RCVTIMEO, &wait, sizeof wait);
  other_socket = ends[1];
  return End{ends[0], memory};
}

Wire::Wire(End end) : socket_(end.socket) {
  void* const mapped = mmap(nullptr, ROOM, PROT_READ | PROT_WRITE, MAP_SHARED, end.memory, 0);
  if (mapped == MAP_FAILED)
    give_up();
  else
    memory_ = static_cast<char*>(mapped);
  close(end.memory);
}

Wire::~Wire() {
  if (memory_) munmap(memory_, ROOM);
  close(socket_);
}

bool Wire::is_closed() const {
  pollfd socket{.fd = socket_};
  return poll(&socket, 1, 0) != 0;  // nothing is sent out of turn, so only a closed socket is readable
}

void Wire::pass_turn() {
  constexpr char TURN = 0;
  if (is_broken_ || send(socket_, &TURN, 1, MSG_NOSIGNAL) != 1) give_up();
  read_ = written_ = 0;
}

void Wire::wait_for_turn() {
  char turn;
  ssize_t received = 0;
  while (!is_broken_ && (received = recv(socket_, &turn, 1, 0)) < 0 && errno == EINTR) continue;
  if (received != 1) give_up();
  read_ = written_ = 0;
}

void Wire::clear() {
  if (memory_) madvise(memory_, ROOM, MADV_REMOVE);
}

char* Wire::next(size_t& at, size_t size) {
  if (size > ROOM - at) give_up();
  if (is_broken_) return nullptr;
  at += size;
  return memory_ + at - size;
}

std::string_view Wire::take_view() {
  const auto size = take<uint64_t>();
  const char* const place = next(read_, size);
  return place ? std::string_view(place, size) : std::string_view();
}

void Wire::write(const void* bytes, size_t size) {
  if (char* const place = next(written_, size); place && size > 0) std::memcpy(place, bytes, size);
}

void Wire::read(void* bytes, size_t size) {
  if (const char* const place = next(read_, size); place && size > 0) std::memcpy(bytes, place, size);
}

}
