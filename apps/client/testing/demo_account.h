#pragma once

#include <string_view>

namespace testing {

// As the name of a SignedIn: the whole client on the demo's world. The demo answers at once, nobody in it writes
// unasked, and the server only settles.
inline constexpr std::string_view DEMO = "demo";

}
