#pragma once

#include <map>
#include <string>

#include "store/store.h"

namespace testing::convergence {

// Everything that a store knows except messages, each fact under a name: "unread 111" -> "1". Archived threads are left
// out, since a client that has just signed in can't know them.
using Facts = std::map<std::string, std::string>;
Facts facts_of(const store::Store&);

}
