#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

#include <doctest/doctest.h>
#include <unistd.h>

#include "base/carried.h"
#include "media_files/sound_reader.h"

extern "C" const base::CarriedFile carried_demo_flower_mp4, carried_demo_animation_0_mp4;

using namespace media_files;
using namespace std::chrono_literals;

namespace {

std::string text_at(const std::filesystem::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator(file), {}};
}

size_t most_kilobytes_used() {
  const std::string status = text_at("/proc/self/status");
  return std::stoul(status.substr(status.find("VmHWM:") + 6));
}

}

TEST_CASE("a sound comes in pieces that follow each other, in the form asked for, from any place on") {
  constexpr SoundForm FORM{.rate = 16'000, .channels = 1};
  const auto sound = open_sound(carried_demo_flower_mp4.text(), FORM);
  REQUIRE(sound);
  const auto length = [](const SoundPiece& piece) {
    return std::chrono::microseconds(int64_t(piece.samples.size()) * 1'000'000 / FORM.rate);
  };
  std::optional<std::chrono::microseconds> end;
  for (auto piece = (*sound)->next(); piece && *piece; piece = (*sound)->next()) {
    if (end) CHECK(std::chrono::abs((*piece)->time - *end) < 2ms);
    end = (*piece)->time + length(**piece);
  }
  REQUIRE(end);
  CHECK(std::chrono::abs(*end - 12s) < 100ms);

  REQUIRE((*sound)->seek(5s));
  const auto piece = (*sound)->next();
  REQUIRE((piece && *piece));
  CHECK((*piece)->time <= 5s);
  CHECK((*piece)->time > 4900ms);
}

TEST_CASE("what has no sound is refused") {
  CHECK_FALSE(open_sound(carried_demo_animation_0_mp4.text(), {}));
  CHECK_FALSE(open_sound("hello", {}));
}

TEST_CASE("a sound of one sample a second is refused, for it would fill the memory") {
  constexpr size_t COUNT = 10'000;
  const auto number = [](uint32_t value, int bytes = 4) {
    std::string text;
    for (int i = 0; i < bytes; ++i) text += char(value >> 8 * i);
    return text;
  };
  const auto wave = [&](uint32_t rate) {
    return "RIFF" + number(36 + COUNT * 2) + "WAVEfmt " + number(16) + number(1, 2) + number(1, 2) + number(rate) +
           number(rate * 2) + number(2, 2) + number(16, 2) + "data" + number(COUNT * 2) + std::string(COUNT * 2, '\0');
  };
  for (const auto& [rate, is_read] : {std::pair(8000u, true), std::pair(1u, false)}) {
    const std::string file = wave(rate);
    const auto sound = open_sound(file, {});
    REQUIRE(sound);
    CHECK((*sound)->next().has_value() == is_read);
  }
}

TEST_CASE("whoever wants the sound of a file pays for none of its pictures") {
  const auto path = std::filesystem::temp_directory_path() / ("talverno-tracks-" + std::to_string(getpid()) + ".mp4");
  std::string command =
      "ffmpeg -v error -y -f lavfi -i color=size=3840x2160:duration=1:r=5 -f lavfi -i sine=duration=1";
  for (int track = 0; track < 6; ++track) command += " -map 0:v";
  REQUIRE(std::system((command + " -map 1:a -c:v mpeg4 " + path.string()).c_str()) == 0);
  const std::string file = text_at(path);
  std::filesystem::remove(path);

  (void)open_sound("", {});                     // loads the module
  std::ofstream("/proc/self/clear_refs") << 5;  // the peak is measured from now on
  const size_t before = most_kilobytes_used();
  const auto sound = open_sound(file, {});
  REQUIRE(sound);
  CHECK((*sound)->next().value().has_value());
  CHECK(most_kilobytes_used() - before < 16'000);
}

TEST_CASE("who seeks in an MP3 that is on its way doesn't wait for all that lies before the place") {
  struct Host : Source {
    std::string file;
    size_t sent = 0;
    Result<size_t> read(uint64_t place, std::span<char> into) override {
      const size_t count = file.copy(into.data(), into.size(), place);
      sent += count;
      return count;
    }
    std::optional<uint64_t> size() override { return file.size(); }
  } host;
  constexpr size_t FRAME = 417;  // 26 milliseconds of silence
  for (int i = 0; i < 3000; ++i) host.file += "\xFF\xFB\x90" + std::string(FRAME - 3, '\0');
  const auto sound = open_sound_from(host, {});
  REQUIRE(sound);
  REQUIRE((*sound)->seek(60s));
  const auto piece = (*sound)->next();
  REQUIRE((piece && *piece));
  CHECK(std::chrono::abs((*piece)->time - 60s) < 2s);
  CHECK(host.sent < host.file.size() / 4);
}
