// The precompiled header of the client's files that use the toolkit, but none of the service's records.
#include "std.h"
// Ours: only what is slow to parse and seldom changed, since a change compiles every such file again.
#include "app/app.h"
#include "text/i18n.h"
#include "toolkit/containers.h"
#include "toolkit/context.h"
#include "toolkit/ui.h"
#include "toolkit/widgets.h"
