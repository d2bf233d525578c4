#include "voice/testing/ffmpeg.h"

#include <cstdlib>

#include <fmt/format.h>

#include "base/files.h"
#include "base/text/strings.h"

namespace voice::testing {

Result<std::string> ffmpeg(std::string_view from, std::string_view input, std::string_view to) {
  const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-ffmpeg-" + text::random_hex(8));
  files::replace(folder / "in", input);
  const int code =
      std::system(fmt::format("cd '{}' && ffmpeg -nostdin -v error {} -i in -threads 1 {} out 2>complaints",
                              folder.string(), from, to)
                      .c_str());
  const auto output = files::read(folder / "out");
  const std::string complaints = files::read(folder / "complaints").value_or("");
  files::remove_tree(folder);
  if (code != 0 || !output || !complaints.empty()) return std::unexpected(base::Error{"ffmpeg: " + complaints});
  return *output;
}

}
