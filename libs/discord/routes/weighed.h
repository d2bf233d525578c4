#pragma once

namespace discord::routes {

// What a route takes that changes who may do what. Only the client's ui/server/rights_guard.cpp makes one, once the
// user knows whether the change locks them out or shows a channel to others.
class Weighed {
  Weighed() = default;
  friend struct RightsGuard;
};

}
