/*
 * Filters the events of one connection on their way to the client. It remembers who is speaking,
 * so that close() can report them silent, and close() takes the callback away, which turns later
 * reports into nothing.
 */
#include "voice/session/call_status.h"

#include <utility>

namespace voice {

void CallStatus::report(VoiceEvent event) {
  if (!report_) return;
  if (std::holds_alternative<Connected>(event)) {
    if (!std::exchange(has_connected_, true)) report_(Connected{is_encrypted});
    return;
  }
  if (role_ != Role::Call && !std::holds_alternative<Ping>(event)) return;
  if (const auto* news = std::get_if<Speaking>(&event)) {
    // Erased first, so a repeated Speaking doesn't list the user twice.
    std::erase(speaking_, news->user);
    if (news->speaking) speaking_.push_back(news->user);
  }
  report_(std::move(event));
}

void CallStatus::follow(Flow flow) {
  // From Alone to Changing thus reports "securing" at once, and the step to Flowing nothing more.
  if (flow == Flow::Changing) flow = Flow::Flowing;
  const Flow before = std::exchange(told_, flow);
  if (flow == before) return;
  if (flow == Flow::Alone)
    report(Status{"waiting for a peer"});
  else if (before != Flow::Stopped)
    report(Status{"securing"});
  if (flow != Flow::Stopped) report(Connected{});
}

void CallStatus::close(std::optional<Failure> failure) {
  const Report report = std::exchange(report_, {});
  if (!report) return;
  for (const UserId user : speaking_) report(Speaking{user, false});
  report(Ended{std::move(failure)});
}

}
