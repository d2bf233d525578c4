#include "base/module.h"

#include <filesystem>
#include <system_error>

#include <dlfcn.h>

namespace base {

Result<const void*> load_module(const std::string& name) {
  std::error_code failure;
  const auto folder = std::filesystem::read_symlink("/proc/self/exe", failure).parent_path();
  const std::string file = "libtalverno-" + name + ".so";
  for (const auto& place : {folder / file, folder.parent_path() / file})  // tests lie one folder further down
    if (std::filesystem::exists(place, failure)) {
      void* module = dlopen(place.c_str(), RTLD_NOW | RTLD_LOCAL);
      const void* table = module ? dlsym(module, ("talverno_" + name).c_str()) : nullptr;
      if (!table) return std::unexpected(Error{dlerror()});
      return table;
    }
  return std::unexpected(Error{file + " is missing"});
}

}
