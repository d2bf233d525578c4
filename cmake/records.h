// The precompiled header of the client's rooms that draw nothing. Files still include what they use.
#include "std.h"
// Ours: only what is slow to parse and seldom changed, since a change compiles the whole client again.
#include "base/json/reader.h"
#include "base/json/value.h"
#include "base/result.h"
#include "discord/model/profile.h"
#include "store/store.h"
