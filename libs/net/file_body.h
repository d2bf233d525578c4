#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>

#include "net/task.h"

// For this library's own files.
namespace net {

// A file on its way out. It is read in the pool, piece by piece: a slow disk holds nothing else up.
class FileBody {
 public:
  static Task<std::unique_ptr<FileBody>> open(std::filesystem::path);  // null: it can't be read
  ~FileBody();                                                         // after the transfer has ended

  void send_with(void* easy);  // a CURL*
  bool is_cut() const;         // it couldn't be read to its end

 private:
  struct State;
  explicit FileBody(std::shared_ptr<State>);
  std::shared_ptr<State> state_;
};

}
