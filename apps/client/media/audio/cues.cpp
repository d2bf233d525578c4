#include "media/audio/cues.h"

#include <algorithm>
#include <thread>
#include <utility>

#include <fmt/format.h>
#include <pthread.h>

#include "base/files.h"
#include "base/log.h"
#include "discord/api/server.h"
#include "media/audio/speaker.h"
#include "media/decoding/helper.h"

namespace audio {

// What the interface thread shares with the one that plays a cue.
struct Playing {
  std::atomic<bool> begins = true;  // until the cue has been heard for a moment
  std::atomic<bool> is_stopped = false;
};

namespace {

constexpr std::string_view TARGET = "talverno::audio";
constexpr media_files::SoundForm FORM;

struct CueFile {
  std::string_view name, asset;
};

// In the order of SoundCue.
constexpr CueFile CUES[] = {
    {"mute", "2d3b4ba32c34c862"},
    {"unmute", "e74c4a06134a20e4"},
    {"deafen", "529ff198eac567af"},
    {"undeafen", "b150f03c89944403"},
    {"user_join", "b135ff6c8e091b43"},
    {"disconnect", "dd0911025fe00b2e"},
    {"user_join", "b135ff6c8e091b43"},
    {"user_leave", "7b9a183742515fc2"},
    {"user_moved", "4003230e4086b680"},
    {"stream_started", "abe52a3c92953edb"},
    {"stream_ended", "cbff07b5a83e0321"},
    {"stream_user_joined", "3d2af2764581bb2e"},
    {"stream_user_left", "24ae9dc0184bd570"},
    {"call_calling", "5146737af413d88e"},
    {"call_ringing", "c2a7111bb44b8da0"},
    {"message1", "3ed22d14f3c30bc4"},
};
static_assert(std::size(CUES) == size_t(SoundCue::Message) + 1);

std::string address_of(const CueFile& cue) {
  return fmt::format("{}/assets/{}.mp3", discord::server::base_url(), cue.asset);
}

std::filesystem::path file_of(const std::filesystem::path& folder, std::string_view name) {
  return folder / fmt::format("{}.mp3", name);
}

bool is_kept(const std::filesystem::path& file) {
  constexpr uintmax_t TOO_SHORT = 256;
  std::error_code error;
  const auto size = std::filesystem::file_size(file, error);
  return !error && size > TOO_SHORT;
}

// Tries the file in a decoder process with limited memory and time, since cues are later played without such limits.
bool is_sound(std::string_view file) {
  const auto sound = decoding::shared_helper()->sound(file);
  return sound && !sound->samples.empty();
}

// False: nothing was heard, the cue was stopped, or the device is gone.
bool write_sound(sound_output::Output& output, std::string_view file, float volume, Playing& playing) {
  constexpr std::chrono::milliseconds MOMENT{250};
  const auto reader = media_files::open_sound(file, FORM);
  if (!reader) return false;
  bool was_heard = false;
  while (auto piece = (*reader)->next().value_or(std::nullopt)) {
    apply_volume(piece->samples, volume);
    if (playing.is_stopped || !output.write(piece->samples)) return false;
    if (piece->time >= MOMENT) playing.begins = false;
    was_heard = true;
  }
  return was_heard;
}

// Plays the file once, or repeats it until it is stopped. A repeated sound also starts on a device that is connected
// later. The desktop mixes sounds that play at the same time.
std::shared_ptr<Playing> start_playing(std::function<SoundPlayer::Bytes()> read, float volume, bool loops) {
  const auto playing = std::make_shared<Playing>();
  std::thread([=, read = std::move(read), volume = std::clamp(volume, 0.f, 2.f)] {
    constexpr std::chrono::seconds BETWEEN_DEVICES{1};
    pthread_setname_np(pthread_self(), "talverno-cue");
    const SoundPlayer::Bytes file = read();
    if (!file) {
      playing->begins = false;
      return;
    }
    while (true) {
      const auto output = open_chosen_speaker(FORM, "Notification");
      bool was_heard = output && write_sound(*output, *file, volume, *playing);
      while (was_heard && loops) was_heard = write_sound(*output, *file, volume, *playing);
      playing->begins = false;
      if (was_heard) std::this_thread::sleep_for(output->delay());
      if (!loops || playing->is_stopped || !is_sound(*file)) return;
      std::this_thread::sleep_for(BETWEEN_DEVICES);
      if (playing->is_stopped) return;
    }
  }).detach();
  return playing;
}

}

std::string_view cue_name(SoundCue cue) {
  return CUES[size_t(cue)].name;
}

std::optional<SoundCue> cue_for_address(std::string_view address) {
  const auto* found = std::ranges::find_if(CUES, [&](const CueFile& cue) { return address_of(cue) == address; });
  return found == std::end(CUES) ? std::nullopt : std::optional(SoundCue(found - CUES));
}

SoundPlayer::~SoundPlayer() {
  set_looping_cue({}, 0);
}

std::vector<std::string> SoundPlayer::prefetch_cues(std::filesystem::path folder) {
  if (std::exchange(folder_, folder) != folder) cues_.clear();  // another server has its own sounds
  std::erase_if(cues_, [](const auto& each) { return each.second.is_broken->load(); });
  std::vector<std::string> missing;
  for (const CueFile& cue : CUES) {
    if (cues_.contains(cue.name)) continue;
    if (!folder_.empty() && is_kept(file_of(folder_, cue.name)))
      cues_[cue.name] = {};
    else if (std::ranges::find(missing, address_of(cue)) == missing.end() && !absent_.contains(address_of(cue)))
      missing.push_back(address_of(cue));
  }
  return missing;
}

void SoundPlayer::note_absent(std::string address) {
  absent_.insert(std::move(address));
}

void SoundPlayer::load_cue(SoundCue cue, Bytes file) {
  const std::string_view name = cue_name(cue);
  const Loaded& loaded = cues_[name] = {std::move(file)};
  // A file that isn't a sound plays as silence, and isn't kept.
  std::thread([name, loaded, folder = folder_] {
    *loaded.is_broken = !is_sound(*loaded.file);
    if (*loaded.is_broken)
      return log::warn(TARGET, "voice cue: Discord's {} sound didn't decode; it stays silent", name);
    if (!folder.empty()) files::replace(file_of(folder, name), *loaded.file);  // if this fails, it is downloaded again
  }).detach();
}

// The returned function runs on the thread that plays the cue. It returns null if the file was deleted; the next
// prefetch_cues then asks for it.
std::function<SoundPlayer::Bytes()> SoundPlayer::reader_of(std::string_view name, const Loaded& loaded) const {
  return [file = loaded.file, is_broken = loaded.is_broken, kept = file_of(folder_, name)] {
    if (file) return file;
    auto bytes = files::read(kept);
    *is_broken = !bytes;
    return bytes ? std::make_shared<const std::string>(std::move(*bytes)) : nullptr;
  };
}

void SoundPlayer::play_cue(SoundCue cue, float volume) {
  const auto found = cues_.find(cue_name(cue));
  if (found == cues_.end()) return;
  auto& playing = found->second.playing;
  if (!playing || !playing->begins) playing = start_playing(reader_of(found->first, found->second), volume, false);
}

void SoundPlayer::set_looping_cue(std::optional<SoundCue> cue, float volume) {
  if (cue == looping_) return;
  if (std::exchange(looping_, {})) loop_->is_stopped = true;
  const auto found = cue ? cues_.find(cue_name(*cue)) : cues_.end();
  if (found == cues_.end()) return;
  looping_ = cue;
  loop_ = start_playing(reader_of(found->first, found->second), volume, true);
}

}
