#pragma once

#include <cstdio>
#include <string>

namespace capture::testing {

// A program that runs as long as this exists.
class Daemon {
 public:
  explicit Daemon(const std::string& command);
  Daemon(const Daemon&) = delete;
  ~Daemon();

  std::string read_line();  // of its output
  void signal(int number) const;

 private:
  FILE* const output_;
  const int process_;
};

}
