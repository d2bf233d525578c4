#include "backend/link.h"

#include "backend/thread_pipe.h"

namespace backend {

using std::chrono::milliseconds;

Link::Link(std::shared_ptr<ThreadPipe> pipe) : pipe_(std::move(pipe)) {}

Link::~Link() {
  pipe_->send_command({});
}

void Link::post(base::Parcel command) {
  pipe_->send_command(std::move(command));
}

std::optional<base::Parcel> Link::take(uint64_t session) {
  return pipe_->next_event(session);
}

Errand Link::errand() {
  return pipe_->errand();
}

bool Link::has_errands() const {
  return pipe_->has_errands();
}

void Link::on_redraw(std::function<void(std::chrono::milliseconds)> ask) {
  pipe_->on_redraw(std::move(ask));
}

EventSender::EventSender(std::shared_ptr<ThreadPipe> pipe, uint64_t session)
    : pipe_(std::move(pipe)), session_(session) {}

EventSender EventSender::for_session(uint64_t session) const {
  return EventSender(pipe_, session);
}

Errand EventSender::errand() const {
  return pipe_->errand();
}

void EventSender::post(base::Parcel event, Redraw redraw) const {
  pipe_->send_event(session_, std::move(event));
  pipe_->ask_for_redraw(redraw == Redraw::Soon ? SOON : redraw == Redraw::Paced ? pipe_->pace() : milliseconds(0));
}

}
