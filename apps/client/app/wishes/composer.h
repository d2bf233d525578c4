#pragma once

#include "app/wishes/wish.h"

namespace app::wishes {

struct CreateThread {
  Snowflake channel;
  void operator()(App&) const;
};

// The files that wait in the message box of a channel that is gone.
struct DropUploads {
  Snowflake channel;
  void operator()(App&) const;
};

}
