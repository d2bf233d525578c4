/*
 * Finds files by the place of the running executable and loads shared libraries from there. A
 * failure comes back as an Error with a text, and a handle is never closed, so a returned table
 * stays valid.
 */
#include "base/module.h"

#include <filesystem>
#include <system_error>

#include <dlfcn.h>

namespace base {

std::optional<std::string> file_beside_program(const std::string& name) {
  std::error_code failure;
  const auto folder = std::filesystem::read_symlink("/proc/self/exe", failure).parent_path();
  if (failure) return {};                                                 // an empty path would mean the working folder
  for (const auto& place : {folder / name, folder.parent_path() / name})  // tests are one folder further down
    if (std::filesystem::exists(place, failure)) return place;
  return {};
}

Result<const void*> load_module(const std::string& name) {
  const std::string file = "libtalverno-" + name + ".so";
  const auto place = file_beside_program(file);
  if (!place) return std::unexpected(Error{file + " is missing"});
  // RTLD_NOW resolves every function at once, so a missing one is an error here and not a crash at
  // its first call. RTLD_LOCAL keeps the module's names from libraries loaded later.
  void* module = dlopen(place->c_str(), RTLD_NOW | RTLD_LOCAL);
  const void* table = module ? dlsym(module, ("talverno_" + name).c_str()) : nullptr;
  if (!table) return std::unexpected(Error{dlerror()});
  return table;
}

}
