// The precompiled header of the client's files that use both the toolkit and the records.
#include "records.h"
#include "toolkit.h"
