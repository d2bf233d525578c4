#include "media_files/module.h"

#include "base/module.h"

namespace media_files {
namespace {

const Result<const void*>& module() {
  static const auto module = base::load_module("media");
  return module;
}

}

Result<std::unique_ptr<VideoReader>> open_video(std::string_view file, Bounds bounds) {
  if (!module()) return std::unexpected(module().error());
  return static_cast<const MediaModule*>(*module())->open_video(file, bounds);
}

Result<std::unique_ptr<VideoReader>> open_video_at(const std::string& address, Bounds bounds) {
  if (!module()) return std::unexpected(module().error());
  return static_cast<const MediaModule*>(*module())->open_video_at(address, bounds);
}

}
