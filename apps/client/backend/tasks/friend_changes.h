#pragma once

#include <deque>
#include <variant>
#include <vector>

#include "backend/commands/relationships.h"
#include "backend/task_context.h"

// The service watches how fast an account changes its friends: one change at a time, with pauses, and none after a
// refusal.
namespace backend {

struct FriendChange {
  TaskContext session;
  std::variant<commands::UpdateFriend, commands::AcceptFriendRequest, commands::FriendCaptchaAnswer> what;
  Errand errand = session->events.errand();
};

class FriendQueue {
 public:
  void push(FriendChange);
  net::Task<FriendChange> pop();
  std::vector<FriendChange> take_waiting();
  size_t waiting() const { return changes_->size(); }

 private:
  std::shared_ptr<std::deque<FriendChange>> changes_ = std::make_shared<std::deque<FriendChange>>();
  net::Queue<bool> bell_;
};

net::Task<> friend_change_worker(FriendQueue);

}
