// The precompiled header of the client's files that use the service's records, but no toolkit.
#include "std.h"
// Ours: only what is slow to parse and seldom changed, since a change compiles every such file again.
#include "base/json/reader.h"
#include "base/json/value.h"
#include "discord/model/profile.h"
#include "store/store.h"
