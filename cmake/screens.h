// The precompiled header of the client's rooms that use the toolkit. Files still include what they use.
#include "records.h"
// Only what is slow to parse and seldom changed.
#include "app/app.h"
#include "discord/model/file_upload.h"
#include "text/i18n.h"
#include "toolkit/containers.h"
#include "toolkit/context.h"
#include "toolkit/ui.h"
#include "toolkit/widgets.h"
