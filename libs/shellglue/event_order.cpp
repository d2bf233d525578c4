#include "shellglue/event_order.h"

#include <utility>

namespace shellglue {

void EventOrder::ask() {
  ++asked_;
}

void EventOrder::answer(bool is_taken) {
  if (answered_ == asked_) return;
  ++answered_;
  if (is_taken)
    std::erase_if(waiting_, [this](const Waiting& each) { return each.of_key && each.behind == answered_; });
  for (; !waiting_.empty() && waiting_.front().behind <= answered_; waiting_.pop_front())
    arrived_.push_back(std::move(waiting_.front().event));
}

void EventOrder::add(toolkit::Event event, Of source) {
  if (answered_ == asked_ || source == Of::Method)
    arrived_.push_back(std::move(event));
  else
    waiting_.push_back({asked_, source == Of::Key, std::move(event)});
}

}
