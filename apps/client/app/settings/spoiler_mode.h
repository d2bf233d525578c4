#pragma once

#include <cstdint>

namespace app {

// The account's choice of when hidden parts of messages show at once: app.state<SpoilerMode>().
enum class SpoilerMode : uint8_t { OnClick, IfModerator, Always };

}
