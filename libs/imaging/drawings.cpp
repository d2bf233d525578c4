#include "imaging/drawings.h"

#include <filesystem>

#include <dlfcn.h>

#include "imaging/lottie/document.h"

namespace imaging {
namespace {

// It lies beside the program or, for tests, one folder up. Once loaded, it stays.
Result<const DrawingModule*> load_module() {
  constexpr char FILE[] = "libtalverno-drawings.so";
  std::error_code failure;
  const auto folder = std::filesystem::read_symlink("/proc/self/exe", failure).parent_path();
  for (const auto& place : {folder / FILE, folder.parent_path() / FILE})
    if (void* module = dlopen(place.c_str(), RTLD_NOW | RTLD_LOCAL))
      if (const void* table = dlsym(module, "talverno_drawings")) return static_cast<const DrawingModule*>(table);
  const char* reason = dlerror();
  return std::unexpected(base::Error{reason ? reason : "the module for drawings is missing"});
}

const Result<const DrawingModule*>& module() {
  static const auto module = load_module();
  return module;
}

}

Result<Picture> draw_svg(std::string_view document, Box within) {
  if (!module()) return std::unexpected(module().error());
  return (*module())->draw_svg(document, within);
}

}

namespace lottie {

Result<imaging::Picture> render(const Animation& animation, double frame, uint32_t size) {
  if (!imaging::module()) return std::unexpected(imaging::module().error());
  return (*imaging::module())->render(animation, frame, size);
}

}
