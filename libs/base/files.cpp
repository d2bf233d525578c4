#include "base/files.h"

#include <cerrno>
#include <cstdlib>
#include <system_error>

#include <fcntl.h>
#include <unistd.h>

namespace files {
namespace {

bool write_all(int file, std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t written = ::write(file, bytes.data(), bytes.size());
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    bytes.remove_prefix(size_t(written));
  }
  return true;
}

}

std::optional<std::string> read(const Path& path) {
  const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return {};
  std::string bytes;
  size_t size = 0;
  ssize_t got = 0;
  do {
    bytes.resize(size + 65536);
    got = ::read(file, bytes.data() + size, bytes.size() - size);
    if (got > 0) size += size_t(got);
  } while (got > 0 || (got < 0 && errno == EINTR));
  ::close(file);
  if (got < 0) return {};
  bytes.resize(size);
  return bytes;
}

bool replace(const Path& path, std::string_view bytes) {
  std::error_code ignored;
  std::filesystem::create_directories(path.parent_path(), ignored);
  std::string unfinished = path.string() + ".XXXXXX";  // a name of its own: others may write the same file now
  const int file = ::mkostemp(unfinished.data(), O_CLOEXEC);
  if (file < 0) return false;
  const bool written = write_all(file, bytes);
  const bool closed = ::close(file) == 0;
  if (written && closed && ::rename(unfinished.c_str(), path.c_str()) == 0) return true;
  ::unlink(unfinished.c_str());  // on a full disk it would keep others from writing
  return false;
}

bool remove_tree(const Path& path) {
  std::error_code problem;
  std::filesystem::remove_all(path, problem);
  return std::filesystem::symlink_status(path, problem).type() == std::filesystem::file_type::not_found;
}

}
