#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include <sdbus-c++/sdbus-c++.h>

// The desktop's portals on the session bus. Private to this library.
namespace portal {

constexpr char NAME[] = "org.freedesktop.portal.Desktop", PATH[] = "/org/freedesktop/portal/desktop";

using Options = std::map<std::string, sdbus::Variant>;
using Answered = std::function<void(uint32_t refused, const Options& results)>;

// Before a call with these options, which get a token. The answer is heard for as long as the result is kept.
std::unique_ptr<sdbus::IProxy> expect_answer(sdbus::IConnection&, Options&, Answered);

}
