#pragma once

#include <utility>
#include <variant>

#include "backend/commands/relationships.h"
#include "backend/task_context.h"

// The service watches how fast an account changes its friends: one change at a time, with pauses, and none after a
// refusal. Whatever the user asks for about the same person meanwhile, such as a block, replaces the change that waits.
namespace backend {

using FriendChange = std::variant<commands::UpdateFriend, commands::AcceptFriendRequest>;

net::Task<> change_friend(TaskContext, FriendChange);

template <class Change> net::Task<> change_friend_task(TaskContext session, Change change) {
  return change_friend(std::move(session), std::move(change));
}

}
