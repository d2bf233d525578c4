#pragma once

#include <string>

#include "discord/model/activity.h"

namespace app {

std::string activity_sentence(const discord::model::Activity&);  // "Listening to Spotify", translated

}
