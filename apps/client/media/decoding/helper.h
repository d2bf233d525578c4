#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "media/decoding/door.h"
#include "media/decoding/records.h"
#include "media/decoding/workers.h"

namespace decoding {

// Sandboxed decoding. A file to decode, which other people may have made.
struct File {
  std::string_view bytes;
  std::shared_ptr<const void> kept{};  // holds the bytes
  media::Owner owner{};
  std::function<bool()> is_wanted{};  // asked when it is the file's turn; none: always wanted
  std::function<void()> ended{};      // called once the file's bytes are no longer held
};

// Has other people's files decoded by processes that can do nothing else (apps/decoder). A file that takes over its
// decoder gets no further. Decoders of files share one memory budget (budget.h). Any thread may ask.
class Helper {
 public:
  Helper();
  ~Helper();

  void start();  // starts the program early; otherwise the first file does

  // Called with the answer on one of the helper's threads. Not called if the helper stops first.
  template <class T> using Take = std::function<void(Result<T>)>;
  void image(File, size_t most_pixels, bool with_colour, Take<Image>);
  void poster(File, Take<Image>);
  void animation(File, std::string key, Take<Animation>);
  void forget_all();  // drops the answers to the calls above: another server has another file at the same address

  // These wait for the answer.
  Result<Image> image(std::string_view file, size_t most_pixels, bool with_colour);
  Result<Image> poster(std::string_view file);
  Result<Animation> animation(std::string_view key, std::string_view file);
  Result<Picture> picture(std::string_view file);  // in full size, to be edited and encoded again
  Result<Sound> sound(std::string_view file, media::Owner = {});

  // A decoder for a player. Waits for memory, which the decoder keeps for as long as it lives.
  Result<std::shared_ptr<Wire>> player_decoder(size_t memory, bool is_sound);

  // A decoder for one person's video in a call. It lives no longer than this helper.
  Result<std::unique_ptr<Wire>> call_decoder();

  bool has_room_for(const File&) const;  // false: ask again when a file of the same owner has ended
  void when_idle(std::function<void()>);

  void rest();  // ends the processes that had nothing to do for a while
  void stop();  // all waiting and later calls fail at once

 private:
  using Clock = std::chrono::steady_clock;
  class Program;
  struct Decoder {
    std::shared_ptr<Program> program;  // the one that made this decoder
    Module module{};
    size_t memory = 0;
    std::unique_ptr<Wire> wire;
    Clock::time_point used;
  };
  template <class T> struct Job;

  Result<std::shared_ptr<Program>> running_program();
  Result<Decoder> take_decoder(Module, size_t memory);
  void give_back(Decoder);
  template <class T> void add(File, Job<T>);
  template <class T> size_t run(const File&, const Job<T>&, size_t memory);
  template <class T> Result<T> wait_for(File, Job<T>);

  std::mutex mutex_;                  // protects the members below
  std::shared_ptr<Program> program_;  // null before the first file and after a rest
  std::vector<Decoder> idle_;
  bool is_stopped_ = false;

  std::atomic<uint64_t> forgotten_ = 0;  // how often forget_all() was called
  template <class T> Take<T> until_forgotten(Take<T>);

  Workers workers_;
};

// For code that rarely decodes: the helper that the picture loaders have offered or, if there is none, a new one.
std::shared_ptr<Helper> shared_helper();
void offer(const std::shared_ptr<Helper>&);

}
