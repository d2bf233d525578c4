#pragma once

#include <memory>

namespace base {

// A member of every form's state, by which an answer finds the form that asked. `form = {…}` opens, empties or closes
// the form, and gives it a new Opening; a copy of the form keeps the old one. Use it through app/forms.h.
class Opening {
 public:
  Opening() = default;
  Opening(const Opening&) = default;  // moving copies, since a form that was moved from may still be drawn
  Opening& operator=(const Opening&) = default;

  bool operator==(const Opening&) const = default;
  bool is_sending() const { return sent_->waits; }
  bool was_sent() const { return sent_->ever; }  // if the form is still open, it was refused
  bool is_left() const { return sent_->left; }   // the user went on to something else while it waited
  void set_left(bool is_left) const { sent_->left = is_left; }
  bool has_arrived() const { return sent_->arrived; }  // the service took what was sent, after the form had closed
  void set_arrived(bool has_arrived) const { sent_->arrived = has_arrived; }
  void set_sending(bool is_sending) const {
    sent_->waits = is_sending;
    if (is_sending) *sent_ = {.waits = true, .ever = true};
  }

 private:
  struct Sent {
    bool waits = false, ever = false, left = false, arrived = false;
  };
  std::shared_ptr<Sent> sent_ = std::make_shared<Sent>();
};

}
