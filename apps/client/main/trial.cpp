#include "main/trial.h"

#include <cstdio>

#include <dlfcn.h>

#include "base/module.h"
#include "platform/installation.h"

namespace trial {

int load_every_module() {
  constexpr std::string_view START = "libtalverno-", END = ".so";
  std::error_code failure;
  const auto folder = installation::own_program().parent_path();
  for (std::filesystem::directory_iterator file(folder, failure), end; !failure && file != end;
       file.increment(failure)) {
    const std::string name = file->path().filename();
    if (!name.starts_with(START) || !name.ends_with(END)) continue;
    const auto module = base::load_module(name.substr(START.size(), name.size() - START.size() - END.size()));
    if (module) continue;
    std::fprintf(stderr, "%s\n", module.error().text.c_str());
    return EXIT_FAILURE;
  }
  if (dlopen("libGL.so.1", RTLD_LAZY)) return EXIT_SUCCESS;  // as the window will
  std::fputs("the package libgl1 is missing\n", stderr);
  return EXIT_FAILURE;
}

}
