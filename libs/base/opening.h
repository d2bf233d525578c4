#pragma once

#include <memory>

namespace base {

// A member of every form's state, by which an answer finds the form that asked. `form = {…}` opens, empties or closes
// it, and gives it a new one; a copy keeps it. Use it through app/forms.h.
class Opening {
 public:
  Opening() = default;
  Opening(const Opening&) = default;  // moves copy, since a form that was moved from may be drawn
  Opening& operator=(const Opening&) = default;

  bool operator==(const Opening&) const = default;
  bool is_sending() const { return *is_sending_; }
  void set_sending(bool is_sending) const { *is_sending_ = is_sending; }

 private:
  std::shared_ptr<bool> is_sending_ = std::make_shared<bool>(false);
};

}
