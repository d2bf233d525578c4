#pragma once

#include <cstdint>
#include <optional>

// When to hand memory back to the system. A trim costs page faults later, so each rule keeps its trims far apart.
// Times are whole seconds since the program's start, sizes whole megabytes.
namespace diagnostics {

struct Sample {
  int64_t now = 0, last_input = 0;
  int64_t resident = 0, without_files = 0;
  bool is_in_front = false;  // the window has the keyboard
  bool is_in_call = false;
  bool is_picking = false;  // an emoji, sticker or GIF
  bool plays_video = false;
};

// Memory that has grown although the client's heap hasn't: pages of files that some program has read, such as a virus
// scan.
class OutsideReadRule {
 public:
  std::optional<int64_t> look(const Sample&);  // called about every second; returns how much of it to hand back now

 private:
  Sample previous_;
  std::optional<Sample> before_rise_;
  std::optional<int64_t> trimmed_at_;
};

// Free memory of the heap is handed back sooner than pages of files, which would have to be read again. Pictures that
// are out of sight have been freed after a minute, and some emoji after ten.
class RestRule {
 public:
  bool look(const Sample&);  // called about every second

 private:
  int64_t trimmed_at_ = 0;
};

// The rules below are called about every ten seconds and return whether to trim now.

// After a trim, the next one has to wait until memory has grown again.
struct LastTrim {
  int64_t at = 0;
  std::optional<int64_t> baseline;  // memory at the first look after the trim

  bool is_outgrown(const Sample&, int64_t pause);
};

class CallRule {
 public:
  bool look(const Sample&);

 private:
  std::optional<int64_t> noticed_at_;
  std::optional<LastTrim> last_;
};

class IdleRule {
 public:
  bool look(const Sample&);

 private:
  std::optional<LastTrim> last_;
};

// Trims once after the start, and then whenever memory stays far above what the client needs when nothing happens.
class GrowthRule {
 public:
  bool look(const Sample&);
  void note_trim(int64_t now);  // a trim that was made for another reason

 private:
  std::optional<int64_t> trimmed_at_;
  int64_t previous_ = 0, peak_ = 0, baseline_ = 0;
};

}
