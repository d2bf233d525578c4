#pragma once

// Checks whether this version can run here. Installers and restarts do so with --check.
namespace trial {

// Loads every module with its libraries, then paints the first picture in another process. Writes what doesn't work to
// the standard error. Returns the exit code.
int run();

// For --first-picture: runs the demo without a screen until it has painted.
int paint_first_picture();

}
