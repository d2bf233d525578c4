#pragma once

#include <map>
#include <string>

#include "store/store.h"

namespace testing::convergence {

// What a store says of everything but messages, each under a name: "unread 111" -> "1". Archived threads are left out,
// since a client that signs in anew can't know them.
using Facts = std::map<std::string, std::string>;
Facts facts_of(const store::Store&);

}
