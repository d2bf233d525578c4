/*
 * Waits for kept files and flushes stdio, which _Exit needn't do.
 */
#include "base/end_program.h"

#include <cstdio>
#include <cstdlib>

#include "base/files.h"

void base::end_program(int status) {
  files::wait_until_kept();
  std::fflush(nullptr);
  std::_Exit(status);
}
