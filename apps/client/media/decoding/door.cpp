#include "media/decoding/door.h"

#include <cstring>

#include <sys/socket.h>

namespace decoding {
namespace {

// The wish, with the two file descriptors of a wire's end attached.
struct Message {
  Wish wish;
  iovec content{&wish, sizeof wish};
  alignas(cmsghdr) char beside[CMSG_SPACE(sizeof(Wire::End))]{};
  msghdr header{.msg_iov = &content, .msg_iovlen = 1, .msg_control = beside, .msg_controllen = sizeof beside};
};

}

void hand_over(int door, const Wish& wish) {
  Message message{.wish = wish};
  cmsghdr* const files = CMSG_FIRSTHDR(&message.header);
  files->cmsg_level = SOL_SOCKET;
  files->cmsg_type = SCM_RIGHTS;
  files->cmsg_len = CMSG_LEN(sizeof wish.end);
  std::memcpy(CMSG_DATA(files), &wish.end, sizeof wish.end);
  sendmsg(door, &message.header, MSG_NOSIGNAL);
}

std::optional<Wish> wait_at(int door) {
  Message message;
  if (recvmsg(door, &message.header, MSG_CMSG_CLOEXEC) <= 0) return {};
  if (const cmsghdr* files = CMSG_FIRSTHDR(&message.header))
    std::memcpy(&message.wish.end, CMSG_DATA(files), sizeof message.wish.end);
  return message.wish;
}

}
