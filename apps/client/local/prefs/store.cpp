#include "local/prefs/store.h"

#include "base/files.h"
#include "base/json/salvage.h"

namespace prefs {

json::Value File::read() const {
  const auto text = files::read(path_);
  auto file = json::salvage(text.value_or(""));
  return file.kind() == json::Kind::Object ? std::move(file) : json::object({});
}

void File::save(json::Value now) {
  if (path_.empty()) return;
  json::Value merged = read();
  for (const auto& [key, value] : now.members()) {
    if (known_[key] != value || !merged.has(key)) merged.set(key, value);
  }
  files::keep(path_, json::to_pretty_text(merged));
  known_ = std::move(now);
}

bool wants_system_title_bar(const std::filesystem::path& file) {
  return File(file).read()["windows_title_bar"].truth();
}

}
