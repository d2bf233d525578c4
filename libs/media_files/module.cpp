#include "media_files/module.h"

#include "base/module.h"

namespace media_files {
namespace {

const Result<const MediaModule*>& module() {
  static const auto module = base::load_module<MediaModule>("media");
  return module;
}

// Calls one entry of the module's table.
template <class Reader, class... Taken, class... Given>
Result<std::unique_ptr<Reader>> open(Result<std::unique_ptr<Reader>> (*MediaModule::*entry)(Taken...),
                                     Given&&... given) {
  if (!module()) return std::unexpected(module().error());
  return ((*module())->*entry)(given...);
}

}

Result<std::unique_ptr<VideoReader>> open_video(std::string_view file, Bounds bounds) {
  return open(&MediaModule::open_video, file, bounds);
}

Result<std::unique_ptr<VideoReader>> open_video_from(Source& source, Bounds bounds) {
  return open(&MediaModule::open_video_from, source, bounds);
}

Result<std::unique_ptr<SoundReader>> open_sound(std::string_view file, SoundForm form) {
  return open(&MediaModule::open_sound, file, form);
}

Result<std::unique_ptr<SoundReader>> open_sound_from(Source& source, SoundForm form) {
  return open(&MediaModule::open_sound_from, source, form);
}

}
