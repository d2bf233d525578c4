#pragma once

#include <chrono>
#include <memory>
#include <mutex>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "media/decoding/door.h"
#include "media/decoding/records.h"

namespace decoding {

// Has the files of strangers decoded by processes that can do nothing else (apps/decoder). Whatever a file does to its
// decoder, it gets no further, and has a budget of memory and time that it can't leave. Any thread may ask, and waits
// for the answer.
class Helper {
 public:
  Helper();
  ~Helper();

  void start();  // ahead of the first file, which does it else
  Result<Image> image(std::string_view file, size_t most_pixels, bool with_colour);
  Result<Image> poster(std::string_view file);
  Result<Animation> animation(std::string_view key, std::string_view file);
  Result<Picture> picture(std::string_view file);  // as it is, to be changed and encoded again
  Result<Sound> sound(std::string_view file);

  void rest();  // ends the processes that had nothing to do for a while
  void stop();  // those who wait get an error at once, and so does whoever asks from now on

 private:
  using Clock = std::chrono::steady_clock;
  class Program;
  struct Decoder {
    std::shared_ptr<Program> program;  // that made it
    Module module{};
    std::unique_ptr<Wire> wire;
    Clock::time_point used;
  };

  Result<std::shared_ptr<Program>> running_program();
  Result<Decoder> take_decoder(Module, bool is_for_big);
  void give_back(Decoder);
  template <class Take>
  auto ask(const Order&, std::string_view key, std::string_view file, Take) -> std::invoke_result_t<Take, Wire&>;

  std::mutex mutex_;                  // for what follows
  std::shared_ptr<Program> program_;  // none before the first file, or after a rest
  std::vector<Decoder> idle_;
  bool is_stopped_ = false;

  std::mutex big_pictures_;  // wait for each other
};

// Who seldom decodes shares the helper that the picture loaders have offered; without one, a new helper starts.
std::shared_ptr<Helper> shared_helper();
void offer(const std::shared_ptr<Helper>&);

}
