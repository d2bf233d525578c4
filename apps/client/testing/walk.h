#pragma once

#include <stdexcept>
#include <string_view>

#include "testing/signed_in.h"

namespace testing {

inline constexpr std::string_view THEN = " > ";  // between the steps of a way

// A name that ends with "…" matches every text that begins like it.
bool is_called(std::string_view text, std::string_view name);

struct OutOfReach : std::runtime_error {
  using runtime_error::runtime_error;
};

// Follows a way, written as one would explain it: "right-click general > Edit Channel > type soup > press Enter".
// A step without a verb is a click; "hover" only points. A name means the topmost control or text with that name, which
// is scrolled into sight first. If there is none, it throws OutOfReach. "hold loaf.png" drags a file over the window,
// "leave" takes the pointer out of it, "await pictures" delivers the pictures that the client has asked for, and
// "await Full Screen" waits until that text or control shows, for results of other threads.
void walk(SignedIn&, std::string_view way);

// The same steps for one certain control, if others have the same name.
void hover(SignedIn&, const toolkit::WidgetNode&);
void click(SignedIn&, const toolkit::WidgetNode&);

// True: two widgets have had the same id in one frame, and so shared their clicks. The log says where.
bool has_met_double_ids(toolkit::Context&);

}
