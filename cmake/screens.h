// The precompiled header of the client's files that use both the toolkit and the records.
#include "records.h"
#include "toolkit.h"
// Only what is slow to parse and seldom changed.
#include "discord/model/file_upload.h"
