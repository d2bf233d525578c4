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

// Sandboxed decoding. A file that others may have made.
struct File {
  std::string_view bytes;
  std::shared_ptr<const void> kept{};  // holds the bytes
  media::Owner owner{};
  std::function<bool()> is_wanted{};  // asked once it is the file's turn; none: it is
  std::function<void()> ended{};      // once nothing of it is held any more
};

// Has the files of strangers decoded by processes that can do nothing else (apps/decoder). Whatever a file does to its
// decoder, it gets no further. All of them share one budget (budget.h). Any thread may ask.
class Helper {
 public:
  Helper();
  ~Helper();

  void start();  // ahead of the first file, which does it else

  // A thread of the helper's takes the answer. When the helper stops, nobody does.
  template <class T> using Take = std::function<void(Result<T>)>;
  void image(File, size_t most_pixels, bool with_colour, Take<Image>);
  void poster(File, Take<Image>);
  void animation(File, std::string key, Take<Animation>);
  void forget_all();  // nobody takes the answers to these: at another server the same address is another file

  // These wait for it.
  Result<Image> image(std::string_view file, size_t most_pixels, bool with_colour);
  Result<Image> poster(std::string_view file);
  Result<Animation> animation(std::string_view key, std::string_view file);
  Result<Picture> picture(std::string_view file);  // as it is, to be changed and encoded again
  Result<Sound> sound(std::string_view file, media::Owner = {});

  // For what plays: has its memory for as long as it lives. Waits for that.
  Result<std::shared_ptr<Wire>> player_decoder(size_t memory, bool is_sound);

  bool has_room_for(const File&) const;  // false: ask again when one of that owner's has ended
  void when_idle(std::function<void()>);

  void rest();  // ends the processes that had nothing to do for a while
  void stop();  // those who wait get an error at once, and so does whoever asks from now on

 private:
  using Clock = std::chrono::steady_clock;
  class Program;
  struct Decoder {
    std::shared_ptr<Program> program;  // that made it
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

  std::mutex mutex_;                  // for what follows
  std::shared_ptr<Program> program_;  // none before the first file, or after a rest
  std::vector<Decoder> idle_;
  bool is_stopped_ = false;

  std::atomic<uint64_t> forgotten_ = 0;  // how often
  template <class T> Take<T> until_forgotten(Take<T>);

  Workers workers_;
};

// Who seldom decodes shares the helper that the picture loaders have offered; without one, a new helper starts.
std::shared_ptr<Helper> shared_helper();
void offer(const std::shared_ptr<Helper>&);

}
