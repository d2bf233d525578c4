#pragma once

namespace trial {

// For --check, by which installers and restarts ask whether this version can run here: loads every module, with the
// libraries behind it, and OpenGL, and names the first that doesn't load. Answers the exit code.
int load_every_module();

}
