#pragma once

#include <optional>

#include "base/parcel.h"
#include "net/task.h"

namespace backend {

using CommandQueue = net::Queue<std::optional<base::Parcel>>;  // none: the interface has gone

}
