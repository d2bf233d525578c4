#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>

#include "net/task.h"

// For this library's own files.
namespace net {

// A file that is being uploaded. The thread pool reads it piece by piece, so a slow disk delays nothing else.
class FileBody {
 public:
  static Task<std::unique_ptr<FileBody>> open(std::filesystem::path);  // null: it can't be read
  ~FileBody();                                                         // destroy it only after the transfer has ended

  void send_with(void* easy);  // a CURL*
  bool is_cut() const;         // true if the file couldn't be read to its end

 private:
  struct State;
  explicit FileBody(std::shared_ptr<State>);
  std::shared_ptr<State> state_;
};

}
