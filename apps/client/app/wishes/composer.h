#pragma once

#include <string>

#include "app/wishes/wish.h"

namespace app::wishes {

struct CreateThread {
  Snowflake channel;
  void operator()(App&) const;
};

// Replaces the text in the channel's message box by the beginning of a slash command.
struct StartCommand {
  Snowflake channel;
  std::string name{};
  void operator()(App&) const;
};

// Drops the files that wait in the message box of a channel that is gone.
struct DropUploads {
  Snowflake channel;
  void operator()(App&) const;
};

}
