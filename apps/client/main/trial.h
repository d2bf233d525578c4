#pragma once

// Whether this version can run here, as installers and restarts ask by --check.
namespace trial {

// Loads every module with the libraries behind it, then has the first picture painted. What doesn't work is told on the
// standard error. Answers the exit code.
int run();

// For --first-picture: the demo, on no screen, until it has painted.
int paint_first_picture();

}
