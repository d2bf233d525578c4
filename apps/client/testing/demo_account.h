#pragma once

#include <string_view>

namespace testing {

// Pass this as a SignedIn's name to run the whole client on the demo account. The demo answers at once, and nobody in
// it writes by themselves. The test server isn't asked.
inline constexpr std::string_view DEMO = "demo";

}
