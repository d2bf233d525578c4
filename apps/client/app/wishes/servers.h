#pragma once

#include <string>

#include "app/wishes/wish.h"

namespace app::wishes {

struct JoinServer {
  std::string invite;  // a link, which the user is asked about
  void operator()(App&) const;
};

}
