#pragma once

namespace discord::routes {

// A pass for routes that change who may do what. Only the client's ui/server/rights_guard.cpp makes one, once the user
// knows whether the change locks them out or shows a channel to others.
class CheckedRights {
  CheckedRights() = default;
  friend struct RightsGuard;
};

}
