#include <algorithm>
#include <cstdio>
#include <ctime>

#include <malloc.h>
#include <pthread.h>
#include <signal.h>
#include <unistd.h>

#include "decoder/call_video.h"
#include "decoder/film.h"
#include "decoder/sandbox.h"
#include "drawcore/colour.h"
#include "imaging/decode.h"
#include "imaging/lottie/document.h"
#include "media/decoding/budget.h"
#include "media/decoding/door.h"
#include "media/decoding/records.h"
#include "media/net_images/decode_limits.h"
#include "media/video/animation_decode.h"
#include "media_files/video_reader.h"

// Makes decoders for the client (media/decoding/helper.h is the other side): copies of itself, which give up all rights
// before they look at a file. This process itself never looks at a file, so no file can harm it.
namespace {

using namespace decoding;

constexpr int DOOR = STDIN_FILENO;
constexpr int KEPT_MEMORY = 16 << 20;  // kept between two pictures, since new memory is slow

// Loads a module by decoding nothing, once for all copies.
void load(Module module) {
  if (module == Module::Media) (void)media_files::open_video("", {1, 1});
  if (module == Module::Lottie) (void)lottie::render(*lottie::parse(R"({"layers": []})"), 0, 16);
}

// A decoder that has done much work is replaced: its limit of processor time covers its whole life, and the memory that
// it holds while idle isn't in any budget.
bool is_worn_out() {
  constexpr std::clock_t LONG = 5 * CLOCKS_PER_SEC;
  const auto heap = mallinfo2();
  return std::clock() > LONG || heap.arena + heap.hblkhd > 2 * KEPT_MEMORY;
}

// Decoding a picture reserves much memory that is never touched. A video may touch all that it gets.
size_t limit_for(const Wish& wish) {
  constexpr size_t UNTOUCHED = 96 << 20, STACKS = 16 << 20;
  return wish.memory + (wish.module == Module::Media ? STACKS : UNTOUCHED);
}

template <class T> void answer(Wire& wire, const Result<T>& result) {
  wire.put(is_worn_out() ? Outcome::DoneAndGone : Outcome::Done);
  put_answer(wire, result);
}

void ask_for(Wire& wire, size_t memory) {
  wire.put(Outcome::TooBig);
  wire.put(uint64_t(memory));
}

void decode(const Job& job, Wire& wire, size_t memory) {
  const auto& [order, key, file] = job;
  const auto needed = net_images::bytes_to_decode(file, order.kind == Kind::Animation);
  if (!needed) return answer<Image>(wire, std::unexpected(needed.error()));
  const size_t wish = std::min(*needed + BESIDE_PICTURE, MOST_MEMORY);
  if (wish > memory) return ask_for(wire, wish);
  const auto answer_moving = [&](const auto& result) {
    const bool is_video = *needed == 0 && !video::is_sticker(file);
    if (!result && is_video && memory < FOR_LARGE_VIDEO) return ask_for(wire, FOR_LARGE_VIDEO);
    answer(wire, result);
  };
  switch (order.kind) {
  case Kind::Image:
    return answer(wire, net_images::decode_image(file, order.most_pixels, order.with_colour));
  case Kind::Poster:
    return answer_moving(net_images::decode_poster(file));
  case Kind::Animation:
    return answer_moving(video::decode_animation(key, file));
  case Kind::Picture:
    return answer(wire, imaging::decode(file));
  case Kind::Sound:
    return answer(wire, audio::decode_sound(file));
  }
}

void serve(const Wish& wish) {
  Wire wire(wish.end);
  constexpr unsigned MOST_SECONDS = 15;
  sandbox::enter(limit_for(wish), wish.use == Use::Files ? std::optional(MOST_SECONDS) : std::nullopt);
  if (wish.use == Use::Film) return serve_film(wire);
  if (wish.use == Use::CallVideo) return serve_call_video(wire);
  while (true) {
    wire.wait_for_turn();
    const Job job = take_job(wire);
    if (wire.is_broken()) return;
    decode(job, wire, wish.memory);
    wire.pass_turn();
  }
}

// Each thread maps its whole stack, which counts towards the limit.
void keep_stacks_small() {
  constexpr size_t ENOUGH = 1 << 20;
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, ENOUGH);
  pthread_setattr_default_np(&attributes);
  pthread_attr_destroy(&attributes);
}

}

int main() {
  if (isatty(DOOR)) {
    std::fputs("This program is started by TalVerno.\n", stderr);
    return 2;
  }
  mallopt(M_MMAP_THRESHOLD, KEPT_MEMORY);
  mallopt(M_TRIM_THRESHOLD, KEPT_MEMORY);
  mallopt(M_ARENA_MAX, 1);  // each arena maps 64 megabytes
  keep_stacks_small();
  signal(SIGCHLD, SIG_IGN);
  drawcore::colour_from_unmultiplied(0, 0, 0, 1);  // fills its table, once for all copies
  while (const auto wish = wait_at(DOOR)) {
    load(wish->module);
    if (fork() == 0) {
      close(DOOR);
      serve(*wish);
      _exit(0);
    }
    close(wish->end.socket);
    close(wish->end.memory);
  }
}
