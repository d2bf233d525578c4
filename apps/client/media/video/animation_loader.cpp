/*
 * Chooses the frame of a moving picture to show now, and loads, shrinks and drops the decoded
 * animations behind it. current_frame asks State::ask what to do; when it is time to start, load
 * gets the file and decode hands it to the helper, whose callback stores the result through
 * finish, sweeps, and lets go of the file. From then on load answers frame addresses out of the
 * stored animation. Between two frames of the interface, move_on shows the next pictures by
 * itself. The entries are shared with these callbacks through state_, under its mutex.
 */
#include "media/video/animation_loader.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <mutex>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/log.h"
#include "media/address_forms.h"
#include "media/decoding/helper.h"
#include "media/video/animation.h"
#include "toolkit/context.h"
#include "toolkit/movement.h"

namespace video {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr std::string_view TARGET = "talverno::video";

constexpr auto SEEN_BEFORE_LOADING = 100ms;  // what is scrolled past isn't loaded
// After IDLE a registered entry is forgotten, a moving one is cut to a still, and a still may be
// dropped. ON_SCREEN is how far behind the latest shown animation another may be and still count
// as visible.
constexpr std::chrono::milliseconds IDLE = 10s, ON_SCREEN = 250ms;
constexpr uint64_t MOST_BYTES = 12 << 20;            // not counting what is on the screen
constexpr uint64_t MOST_BYTES_ON_SCREEN = 96 << 20;  // further animations stand still

// Goes from Registered to Loading, then to Ready or Failed. A Ready one may become Demoted, and
// Ready again after a reload. Only Ready and Demoted have an animation, so check it for null in
// the other states.
struct Entry {
  enum { Registered, Loading, Ready, Demoted, Failed } state = Registered;
  uint64_t asked_in = 0;                   // Registered: the last frame in which it was asked for
  Clock::time_point since;                 // Registered: asked for in every frame since then; Ready: last shown
  Clock::time_point asked = Clock::now();  // last asked for, moving or not
  std::shared_ptr<const Animation> animation;
  bool reloading = false;  // Demoted
  std::string failure;

  // A Ready file with a single frame doesn't move, so it counts towards the budget for stills.
  bool moves() const { return state == Ready && animation->frame_count() > 1; }
  // Needs an animation. The first frame is kept so that there is something to show while the rest
  // is loaded again.
  void demote() {
    animation = animation->first_frame_only();
    state = Demoted;
    reloading = false;
  }
};

// Keeps the query and the fragment out of the log. Without either, npos leaves the address whole.
std::string_view shortened(std::string_view address) {
  return address.substr(0, address.find_first_of("?#"));
}

// Which frame to show at a certain time, and for how many more ms. None: for ever.
struct Moment {
  size_t frame = 0;
  std::optional<uint64_t> left;
};

// `ends` holds the running end time of each frame and must not be empty. With ends {100, 200},
// time 250 in a loop becomes 50, which is frame 0 with 50 ms left; time 100 is already frame 1
// with 100 ms left.
Moment moment_of(const Animation& animation, uint64_t now, uint64_t milliseconds, TimeMode mode) {
  const auto& ends = animation.ends;
  const uint64_t length = ends.back();
  if (length == 0 || ends.size() < 2) return {};
  // Must come before the remainder is taken, which would start again at frame 0.
  if (mode == TimeMode::Once && milliseconds >= length) return {ends.size() - 1, {}};
  const uint64_t at = (mode == TimeMode::Clock ? now : milliseconds) % length;
  // The first end after `at`. There is one, because `at` is less than the last end.
  const auto end = std::ranges::upper_bound(ends, at);
  return {size_t(end - ends.begin()), *end - at};
}

// When to show an animation's next picture, in seconds. The times are on a grid, so that many animations change in the
// same frame of the interface.
double next_time(uint64_t now, uint64_t left) {
  constexpr uint64_t STEP = 33, TOO_SOON = 11;
  // Rounds up to the grid: now 1000 and left 40 give 1056, which is 32 steps of 33.
  uint64_t moment = (now + left + STEP - 1) / STEP * STEP;
  // A moment that is nearly here goes one step further: now 985 and left 2 give 990, less than 11
  // ms away, so it becomes 1023.
  if (moment < now + TOO_SOON) moment += STEP;
  return double(moment) / 1000;
}

// A negative time becomes 0, since a negative double can't be converted to an unsigned number.
uint64_t whole_milliseconds(double time) {
  return uint64_t(std::max(time * 1000, 0.));
}

decoding::File job_of(std::string_view key, const toolkit::Bytes& file) {
  return {.bytes = *file.data, .kept = file.data, .owner = media::owner_of(key)};
}

}

// Held by shared pointers, so that callbacks still under way can outlive the loader. The mutex
// isn't recursive: drop_stills_over_budget, keep_within_budget and moving_bytes expect it to be
// held, while the other methods lock it themselves.
struct VideoLoader::State {
  mutable std::mutex mutex;
  std::unordered_map<std::string, Entry> entries;
  std::function<void(std::string_view)> drop_bytes;
  ShowFrame show_frame;

  void sweep() {
    const std::lock_guard lock(mutex);
    const auto now = Clock::now();
    // These have no animation yet, so neither budget below would ever remove them.
    std::erase_if(entries, [&](const auto& each) {
      return each.second.state == Entry::Registered && now - each.second.since >= IDLE;
    });
    std::vector<Entry*> moving;
    for (auto& [key, entry] : entries) {
      if (entry.moves() && now - entry.since >= IDLE) entry.demote();
      if (entry.moves()) moving.push_back(&entry);
    }
    // Stills come last, because animations demoted here and above count as stills from then on.
    keep_within_budget(std::move(moving));
    drop_stills_over_budget(now);
  }

  // Adds up stills in the order of the map, and drops those that take the total over the budget if
  // nobody asked for them lately. What is dropped stays in the total: with 5, 5 and 4 MB the third
  // goes, and so does any idle one after it.
  void drop_stills_over_budget(Clock::time_point now) {
    uint64_t total = 0;
    std::erase_if(entries, [&](const auto& each) {
      const Entry& entry = each.second;
      // A still that is being reloaded must stay, since finish stores its result only in an
      // existing entry.
      if (!entry.animation || entry.moves() || entry.reloading) return false;
      return (total += entry.animation->byte_size()) > MOST_BYTES && now - entry.asked >= IDLE;
    });
  }

  // Demotes the animations shown longest ago until the rest fits. Three of 5 MB make 15, so the
  // oldest goes and the other two stay.
  static void keep_within_budget(std::vector<Entry*> moving) {
    if (moving.empty()) return;
    uint64_t total = 0;
    for (const Entry* entry : moving) total += entry->animation->byte_size();
    std::ranges::sort(moving, {}, &Entry::since);
    const auto latest = moving.back()->since;
    for (Entry* entry : moving) {
      // Compares with the latest one shown and not with the present time, so a pause in drawing
      // doesn't make visible animations look abandoned. These may exceed the budget.
      if (total <= MOST_BYTES || latest - entry->since < ON_SCREEN) return;
      // Subtract first: demote replaces the animation by a smaller one.
      total -= entry->animation->byte_size();
      entry->demote();
    }
  }

  // Animations that were scrolled past don't hold up the rest. If one is still visible, the next frame asks for it
  // again.
  bool give_up_if_unwanted(const std::string& key) {
    const std::lock_guard lock(mutex);
    // Gives true if the entry was removed. A reload is never given up here, because its entry is
    // Demoted and not Loading.
    return std::erase_if(entries, [&](const auto& each) {
      return each.second.state == Entry::Loading && each.first == key && Clock::now() - each.second.asked >= 1s;
    });
  }

  uint64_t moving_bytes() const {
    uint64_t total = 0;
    for (const auto& [key, entry] : entries)
      if (entry.moves()) total += entry.animation->byte_size();
    return total;
  }

  void finish(const std::string& key, Result<std::shared_ptr<Animation>> animation) {
    // Without a time here the entry would seem last shown at the clock's epoch, and the sweep that
    // follows could demote it at once.
    Entry result{.since = Clock::now()};
    if (animation) {
      const auto [width, height] = (*animation)->size();
      log::debug(TARGET, "anim: {} decoded, {} frames at {}x{}, {} KB", shortened(key), (*animation)->frame_count(),
                 width, height, (*animation)->byte_size() / 1024);
      result.state = Entry::Ready;
      result.animation = std::move(*animation);
    } else {
      log::info(TARGET, "animation decode failed for {}: {}", shortened(key), animation.error().text);
      result.state = Entry::Failed;
      result.failure = animation.error().text;
    }
    const std::lock_guard lock(mutex);
    const auto found = entries.find(key);
    // It was forgotten or given up during the decoding, so the result is dropped.
    if (found == entries.end()) return;
    // The entry itself isn't in moving_bytes yet, as it is Loading or Demoted. With 90 MB moving,
    // a new one of 10 MB is cut to its first frame. It is still Ready, so ask doesn't reload it.
    if (result.moves() && moving_bytes() + result.animation->byte_size() > MOST_BYTES_ON_SCREEN)
      result.animation = result.animation->first_frame_only();
    Entry& entry = found->second;
    // An entry forgotten and then registered anew isn't waiting for this result. A failed reload
    // replaces the still too.
    if (entry.state == Entry::Loading || (entry.state == Entry::Demoted && entry.reloading)) entry = std::move(result);
  }

  enum Action { Wait, Start, Show, Reload };

  // What to do when an animation is asked for. Reload: load it again, and show its first frame meanwhile.
  Action ask(toolkit::Context& ctx, const std::string& key, bool animate, TimeMode mode,
             std::shared_ptr<const Animation>& animation) {
    const std::lock_guard lock(mutex);
    const auto now = Clock::now();
    const auto found = entries.find(key);
    if (found == entries.end()) {
      if (!animate) return Wait;
      // Only Clock waits to see whether the picture stays on the screen; the other modes load at
      // once.
      if (mode != TimeMode::Clock) return Start;
      entries[key] = {.asked_in = ctx.frame_nr(), .since = now};
      ctx.request_redraw_after(std::chrono::duration<double>(SEEN_BEFORE_LOADING).count());
      return Wait;
    }
    Entry& entry = found->second;
    // Noted in each state, since give_up_if_unwanted and the budget for stills go by it.
    entry.asked = now;
    animation = entry.animation;
    switch (entry.state) {
    case Entry::Registered: {
      if (!animate) return Wait;
      // A skipped frame starts the wait again: last asked in frame 7, frame 8 goes on counting but
      // frame 9 begins anew.
      if (ctx.frame_nr() > entry.asked_in + 1) entry.since = now;
      entry.asked_in = ctx.frame_nr();
      const auto left = SEEN_BEFORE_LOADING - (now - entry.since);
      if (left <= 0ms) return Start;
      ctx.request_redraw_after(std::chrono::duration<double>(left).count());
      return Wait;
    }
    case Entry::Ready:
      // An animation shown only as a still isn't refreshed, so after a while it is cut to its
      // first frame.
      if (animate) entry.since = now;
      return Show;
    case Entry::Demoted:
      return animate && !entry.reloading ? Reload : Show;
    // Loading, or Failed, which isn't tried again until the entry is forgotten.
    default:
      return Wait;
    }
  }

  // Shows the next picture between two frames of the interface. Returns when the one after it is due.
  std::optional<double> move_on(toolkit::Context& ctx, const std::string& key, double time) {
    const uint64_t now = whole_milliseconds(time);
    const auto animation = watch(key);
    const Moment moment = animation ? moment_of(*animation, now, 0, TimeMode::Clock) : Moment{};
    if (!moment.left) ctx.request_redraw();  // the new frame has it loaded again
    if (!moment.left || !show_frame || !show_frame(ctx, frame_uri(key, moment.frame))) return {};
    return next_time(now, *moment.left);
  }

  // Null: it doesn't move any more.
  std::shared_ptr<const Animation> watch(const std::string& key) {
    const std::lock_guard lock(mutex);
    const auto found = entries.find(key);
    if (found == entries.end() || !found->second.moves()) return {};
    // No ask comes between two frames of the interface, so this keeps a moving animation from
    // seeming idle.
    found->second.since = found->second.asked = Clock::now();
    return found->second.animation;
  }
};

VideoLoader::VideoLoader(std::shared_ptr<decoding::Helper> helper,
                         std::function<void(std::string_view source)> drop_bytes)
    : state_(std::make_shared<State>()), helper_(std::move(helper)) {
  // Must be callable, as decode's callback calls it untested; show_frame may be empty.
  state_->drop_bytes = std::move(drop_bytes);
}

VideoLoader::~VideoLoader() = default;

void VideoLoader::show_frames_with(ShowFrame show) {
  state_->show_frame = std::move(show);
}

std::optional<std::string> VideoLoader::current_frame(toolkit::Context& ctx, std::string_view address, bool animate,
                                                      uint64_t milliseconds, TimeMode mode) {
  const std::string key = loader_key(address);
  std::shared_ptr<const Animation> animation;
  switch (state_->ask(ctx, key, animate, mode, animation)) {
  case State::Wait:
    return {};
  case State::Start:
    // Called only to get the loading going, so its result is ignored. Until the entry is Loading,
    // later frames come here again.
    load(ctx, frame_uri(key, 0), {});
    return {};
  case State::Reload:
    reload(ctx, key);
    break;
  case State::Show:
    break;
  }
  if (!animate) return frame_uri(key, 0);
  const uint64_t now = whole_milliseconds(ctx.input().time);
  // During a reload there is only one frame, so nothing is left to wait for; the end of the
  // decoding requests the redraw.
  const Moment moment = moment_of(*animation, now, milliseconds, mode);
  // In Clock mode the picture can change without a new frame of the interface. The other modes
  // need the caller's own time, hence a redraw.
  if (moment.left && mode == TimeMode::Clock)
    toolkit::keep_moving(ctx, next_time(now, *moment.left), [state = state_, key](toolkit::Context& ctx, double time) {
      return state->move_on(ctx, key, time);
    });
  else if (moment.left)
    ctx.request_redraw_after(next_time(now, *moment.left) - double(now) / 1000);
  return frame_uri(key, moment.frame);
}

toolkit::ImageLoad VideoLoader::load(toolkit::Context& ctx, std::string_view address, toolkit::SizeHint) {
  const auto asked = parse_frame_uri(address);
  if (!asked) return toolkit::NotSupported{};
  const std::string key(asked->key);
  std::shared_ptr<const Animation> animation;
  {
    const std::lock_guard lock(state_->mutex);
    if (const auto found = state_->entries.find(key); found != state_->entries.end()) {
      if (found->second.state == Entry::Loading) return toolkit::Pending{};
      if (found->second.state == Entry::Failed) return toolkit::LoadFailed{found->second.failure};
      animation = found->second.animation;
    }
  }
  if (animation) return animation->frame(size_t(asked->frame));

  const toolkit::BytesLoad load = ctx.load_bytes(bytes_uri(key));
  if (std::holds_alternative<toolkit::NotSupported>(load)) return toolkit::NotSupported{};
  if (const auto* failed = std::get_if<toolkit::LoadFailed>(&load)) return *failed;
  const auto* file = std::get_if<toolkit::Bytes>(&load);
  if (!file) return toolkit::Pending{};
  decoding::File job = job_of(key, *file);
  // The entry isn't marked yet, so a later request tries again.
  if (!helper_->has_room_for(job)) return toolkit::Pending{};
  {
    const std::lock_guard lock(state_->mutex);
    // Must come before decode, because finish ignores a result whose entry isn't waiting for one.
    state_->entries[key] = {.state = Entry::Loading};
  }
  log::debug(TARGET, "anim: decoding {}", shortened(key));
  decode(ctx, key, std::move(job));
  return toolkit::Pending{};
}

// Leaves the first frame in place meanwhile. Without the file or room in the helper it changes
// nothing, and the next ask gives Reload again.
void VideoLoader::reload(toolkit::Context& ctx, const std::string& key) {
  const toolkit::BytesLoad load = ctx.load_bytes(bytes_uri(key));
  const auto* file = std::get_if<toolkit::Bytes>(&load);
  if (!file) return;
  decoding::File job = job_of(key, *file);
  if (!helper_->has_room_for(job)) return;
  {
    const std::lock_guard lock(state_->mutex);
    const auto found = state_->entries.find(key);
    // The mutex was free while the file was fetched, so the entry may have changed.
    if (found == state_->entries.end() || found->second.state != Entry::Demoted) return;
    found->second.reloading = true;
  }
  decode(ctx, key, std::move(job));
}

void VideoLoader::decode(toolkit::Context& ctx, const std::string& key, decoding::File file) {
  // Asking this has an effect: an unwanted entry is removed, and the next request starts from the
  // beginning.
  file.is_wanted = [key, state = state_] { return !state->give_up_if_unwanted(key); };
  file.ended = [ctx] { ctx.request_redraw(); };
  helper_->animation(std::move(file), key, [key, state = state_](Result<std::shared_ptr<Animation>> animation) {
    state->finish(key, std::move(animation));
    state->sweep();
    state->drop_bytes(bytes_uri(key));
  });
}

// Still false while the file is being fetched, since the entry becomes Loading only when decoding
// begins. True after a failure.
bool VideoLoader::is_started(std::string_view address) const {
  const std::lock_guard lock(state_->mutex);
  const auto found = state_->entries.find(loader_key(address));
  return found != state_->entries.end() && found->second.state != Entry::Registered;
}

bool VideoLoader::has_failed(std::string_view address) const {
  const std::lock_guard lock(state_->mutex);
  const auto found = state_->entries.find(loader_key(address));
  return found != state_->entries.end() && found->second.state == Entry::Failed;
}

// Takes the address of a frame as well as that of the animation.
void VideoLoader::forget(std::string_view address) {
  const auto frame = parse_frame_uri(address);
  const std::lock_guard lock(state_->mutex);
  state_->entries.erase(loader_key(frame ? frame->key : address));
}

void VideoLoader::forget_all() {
  const std::lock_guard lock(state_->mutex);
  state_->entries.clear();
}

size_t VideoLoader::byte_size() const {
  const std::lock_guard lock(state_->mutex);
  size_t sum = 0;
  for (const auto& [key, entry] : state_->entries)
    if (entry.animation) sum += entry.animation->byte_size();
  return sum;
}

void VideoLoader::sweep() {
  state_->sweep();
}

namespace {

// While this is null, the functions below answer with no frame or false.
std::shared_ptr<VideoLoader> answering;

}

void answer_with(std::shared_ptr<VideoLoader> loader) {
  answering = std::move(loader);
}

std::optional<std::string> current_frame(toolkit::Context& ctx, std::string_view address, bool animate,
                                         uint64_t milliseconds, TimeMode mode) {
  return answering ? answering->current_frame(ctx, address, animate, milliseconds, mode) : std::nullopt;
}

bool is_started(std::string_view address) {
  return answering && answering->is_started(address);
}

bool has_failed(std::string_view address) {
  return answering && answering->has_failed(address);
}

}
