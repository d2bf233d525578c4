#pragma once

#include <filesystem>

#include "base/json/reader.h"
#include "base/json/value.h"
#include "base/json/writer.h"
#include "base/lives.h"

// All preferences are in one file, prefs.json. Two clients may write it, so a save changes only the keys that this
// client changed. Unknown keys stay.
namespace prefs {

class File {
 public:
  File() = default;  // without a path nothing is read or written
  explicit File(std::filesystem::path path) : path_(std::move(path)) {}

  json::Value read() const;  // an object; empty when there is none that can be read

  // Remembers `now` as what the file says: later saves write only what differs from it.
  void remember(json::Value now) { known_ = std::move(now); }
  void save(json::Value now);

  static constexpr auto lives = base::Lives::Program;

 private:
  std::filesystem::path path_;
  json::Value known_;
};

// Reads key by key, so that a value of the wrong kind doesn't affect the others.
template <class Record> void read_each(const json::Value& file, Record& record) {
  for (const json::Member& member : file.members()) {
    const json::Value one = json::object({{member.key, member.value}});
    json::Reader reader(one);
    if (auto changed = record; read(reader, changed)) record = std::move(changed);
  }
}

// Reads this one preference, before the window opens and the others are read.
bool wants_system_title_bar(const std::filesystem::path& file);

}
