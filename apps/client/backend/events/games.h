#pragma once

#include <vector>

#include "discord/model/application.h"

namespace backend::events {

struct GameInfoLoaded {
  std::vector<discord::model::AppInfo> games;
};

}
