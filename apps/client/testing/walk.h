#pragma once

#include <stdexcept>
#include <string_view>

#include "testing/signed_in.h"

namespace testing {

inline constexpr std::string_view THEN = " > ";  // between the steps of a way

// A name with "…" at its end stands for all that begin so.
bool is_called(std::string_view text, std::string_view name);

struct OutOfReach : std::runtime_error {
  using runtime_error::runtime_error;
};

// Goes a way as one would tell it to a user: "right-click general > Edit Channel > type soup > press Enter".
// A step without a verb is a click; "hover" only points. A name means the topmost control or text that is called so,
// which is scrolled into sight first. Where there is none, OutOfReach is thrown. "hold loaf.png" drags a file over
// the window, "leave" takes the pointer out of it, "await pictures" delivers those that the client has asked for, and
// "await Full Screen" gives a thread of the client the time to bring it.
void walk(SignedIn&, std::string_view way);

// As those steps, for a control whose name others have too.
void hover(SignedIn&, const toolkit::WidgetNode&);
void click(SignedIn&, const toolkit::WidgetNode&);

// Whether two widgets have ever had one id in a frame, and so shared their clicks. The log says where.
bool has_met_double_ids(toolkit::Context&);

}
