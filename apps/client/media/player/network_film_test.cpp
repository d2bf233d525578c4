/*
 * Plays films from a small HTTP server on this machine and checks what arrives. A Host gives each
 * request the answer that the test scripts: whole, cut, late or from the wrong place. Tests that
 * use NetworkFilm directly decode it with count_pictures and mostly compare the number with
 * pictures_in, which reads the same file from memory. Tests of Player poll its status, since its
 * threads work on their own. Host::asked shows how many connections a film needed.
 */
#include <algorithm>
#include <atomic>
#include <cstring>
#include <functional>
#include <future>
#include <mutex>
#include <thread>

#include <arpa/inet.h>
#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/carried.h"
#include "discord/api/server.h"
#include "media/host_test.h"
#include "media/player/network_film.h"
#include "media/player/player.h"
#include "media_files/sound_reader.h"
#include "media_files/video_reader.h"
#include "toolkit/context.h"

extern "C" const base::CarriedFile carried_demo_animation_0_mp4, carried_demo_flower_mp4;

namespace player {
namespace {

struct Answer {
  std::string head, body;
};

struct Host {
  explicit Host(Answer always) : Host([=](std::string_view) { return always; }) {}
  explicit Host(std::function<Answer(std::string_view request)> answer_to)
      : host([this, answer_to = std::move(answer_to)](int client, std::string_view request) {
          // Lets the handlers keep plain counters of their own, such as `sent`, since only one of
          // them runs at a time.
          const std::unique_lock lock(mutex);
          ++asked;
          const auto [head, body] = answer_to(request);
          media::say(client, "HTTP/1.1 " + head + "\r\nConnection: close\r\n\r\n" + body);
        }) {}

  // `host` is built after this and `asked`, and destroyed before them, because its handler uses
  // both. `address` reads `host` and so has to come after it.
  std::mutex mutex;
  std::atomic<int> asked = 0;
  media::LocalHost host;
  std::string address = host.address + "/film.mp4";
};

const GivenUp NOT_GIVEN_UP = [] { return false; };

Result<int> count_pictures(const NetworkFilm& film, std::chrono::seconds from = {}) {
  const auto source = film.open(NOT_GIVEN_UP);
  const auto video = media_files::open_video_from(*source, {100, 100});
  if (!video) return std::unexpected(video.error());
  if (from.count() > 0)
    if (const auto sought = (*video)->seek(from); !sought) return std::unexpected(sought.error());
  for (int count = 0;;) {
    const auto frame = (*video)->next();
    if (!frame) return std::unexpected(frame.error());
    if (!*frame) return count;
    count += (*frame)->picture.width > 0;
  }
}

size_t count_samples(media_files::SoundReader& sound) {
  size_t count = 0;
  while (const auto piece = sound.next().value()) count += piece->samples.size();
  return count;
}

// The response on a connection that is cut after `most` bytes.
Answer piece(const std::string& file, std::string_view request, size_t most) {
  const size_t from = std::stoul(std::string(request.substr(request.find("bytes=") + 6)));
  // The headers promise everything up to the end, while the body stops after `most` bytes. For a
  // file of 1000 bytes, a start at 200 and 100 bytes at most, they say `bytes 200-999/1000` and a
  // length of 800, and 100 bytes follow.
  return {fmt::format("206 Partial Content\r\nContent-Range: bytes {}-{}/{}\r\nContent-Length: {}", from,
                      file.size() - 1, file.size(), file.size() - from),
          file.substr(from, most)};
}

Answer in_one_piece(const std::string& file) {
  return {fmt::format("200 OK\r\nContent-Length: {}", file.size()), file};
}

std::string refusal(const Result<int>& pictures) {
  return pictures ? "" : pictures.error().text;
}

int pictures_in(std::string_view file) {
  return int((*media_files::open_video(file, {100, 100}))->frame_count.value());
}

// Moves the index behind the pictures, as cameras write it. The index says where in the file they are.
std::string with_index_last(std::string file) {
  // An MP4 box begins with its length in four bytes, followed by its name, so it starts 4 before
  // the name. The index has to come before the pictures here.
  const size_t index = file.find("moov") - 4, pictures = file.find("mdat") - 4;
  const auto number_at = [&](size_t place) {
    uint32_t number = 0;
    std::memcpy(&number, file.data() + place, sizeof number);
    return ntohl(number);
  };
  // There may be a table for each track. Its name is followed by 4 bytes of version and flags, the
  // number of entries at 8 and the entries from 12 on. The search ends at the pictures, where the
  // same letters could turn up by chance.
  for (size_t table = file.find("stco"); table < pictures; table = file.find("stco", table + 1))
    for (size_t i = 0, entry = table + 12; i < number_at(table + 8); ++i, entry += 4) {
      // The pictures move towards the beginning by the distance between the index and them. With
      // the index at 32 and the pictures at 332, an entry of 340 becomes 40.
      const uint32_t moved = htonl(uint32_t(number_at(entry) - (pictures - index)));
      std::memcpy(file.data() + entry, &moved, sizeof moved);
    }
  std::rotate(file.begin() + ptrdiff_t(index), file.begin() + ptrdiff_t(pictures), file.end());
  return file;
}

}

TEST_CASE("a film's redirect to another address in the clear is never followed") {
  const std::string file(carried_demo_animation_0_mp4.text());
  const Host host(in_one_piece(file));
  const Host detour(Answer{"302 Found\r\nContent-Length: 0\r\nLocation: " + host.address, ""});
  CHECK(refusal(count_pictures(NetworkFilm(detour.address))) == "redirected to an address that isn't https");
  CHECK(host.asked == 0);
  CHECK(count_pictures(NetworkFilm(host.address)).value_or(0) == pictures_in(file));
}

TEST_CASE("a film goes on where its connection was cut, and fails if it can't") {
  const std::string file(carried_demo_flower_mp4.text());
  // A fifth at a time means at least four cuts. Four failures in a row would end the download, but
  // a connection that brought something starts the count in State::pause_after anew.
  const size_t before_the_cut = file.size() / 5;
  const Host with_ranges([&](std::string_view request) { return piece(file, request, before_the_cut); });
  const NetworkFilm film(with_ranges.address);
  CHECK(count_pictures(film).value_or(0) == pictures_in(file));
  const int rest = count_pictures(NetworkFilm(with_ranges.address), std::chrono::seconds(9)).value_or(0);
  // Holds if `rest` is between 1 and half of the pictures; 0 would be clamped to 1 and no longer
  // be equal. So the seek must have taken effect and still left something to show.
  CHECK(std::clamp(rest, 1, pictures_in(file) / 2) == rest);

  const Host always_from_the_beginning([&, asked = 0](std::string_view request) mutable {
    return asked++ ? piece(file, "bytes=0-", file.size()) : piece(file, request, before_the_cut);
  });
  CHECK(count_pictures(NetworkFilm(always_from_the_beginning.address)).value_or(0) == pictures_in(file));
  const Host elsewhere([&, asked = 0](std::string_view request) mutable {
    return piece(file, asked++ ? "bytes=1000-" : request, before_the_cut);
  });
  CHECK(refusal(count_pictures(NetworkFilm(elsewhere.address))) == "the server sent another part of the file");

  const Host without(Answer{fmt::format("200 OK\r\nContent-Length: {}", file.size()), file.substr(0, before_the_cut)});
  CHECK_FALSE(count_pictures(NetworkFilm(without.address)));
}

TEST_CASE("a film that has to wait for its network says so, and goes on once that is some seconds ahead") {
  setenv("PULSE_SERVER", "unix:/nowhere", 1);
  const std::string file(carried_demo_flower_mp4.text());
  // How many answers may go out so far. The first is sent at once; the second and third wait in
  // the handler until the test raises this to 2 and 3.
  std::atomic<int> released = 1;
  const Host host([&, sent = 0](std::string_view request) mutable {
    const size_t sizes[] = {file.size() / 5, file.size() / 20, file.size()};
    while (sent == released) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return piece(file, request, sizes[sent++]);
  });
  discord::server::set_base_url(host.address.substr(0, host.address.rfind('/')));
  toolkit::Context ctx;
  Player player(ctx, host.address, Kind::SilentVideo);
  const auto comes_to_load = [&](bool loading) {
    for (int i = 0; i < 1000 && player.status().loading != loading; ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return player.status().loading == loading;
  };
  CHECK(comes_to_load(false));
  CHECK(comes_to_load(true));
  CHECK(player.status().playing);
  const Seconds stalled = player.status().position;
  // Makes the next picture more than a second late. Only then does PictureThread::wait_until_due
  // let the network gather a reserve instead of playing on picture by picture.
  std::this_thread::sleep_for(std::chrono::seconds(1));
  released = 2;  // a few pictures, too few to go on with
  std::this_thread::sleep_for(std::chrono::milliseconds(300));
  CHECK(player.status().loading);
  CHECK(player.status().position == stalled);
  released = 3;
  CHECK(comes_to_load(false));
  CHECK(player.status().error == nullptr);
  discord::server::set_base_url(discord::server::DEFAULT_ADDRESS);
}

TEST_CASE("a film's pictures and its sound share one download, and who plays it again needs none") {
  const std::string file(carried_demo_flower_mp4.text());
  const size_t samples = count_samples(**media_files::open_sound(file, {}));
  // With the index first, one connection has to do for both readers. With the index last, three
  // are allowed: for the beginning, for the index at the end and for the pictures again.
  for (const auto& [sent, connections] : {std::pair(file, 1), std::pair(with_index_last(file), 3)}) {
    const Host host([&](std::string_view request) { return piece(sent, request, sent.size()); });
    const NetworkFilm film(host.address);
    auto pictures = std::async([&] { return count_pictures(film); });
    const auto source = film.open(NOT_GIVEN_UP);
    const auto sound = media_files::open_sound_from(*source, {});
    REQUIRE(sound);
    CHECK(count_samples(**sound) == samples);
    CHECK(pictures.get().value_or(0) == pictures_in(file));
    CHECK(count_pictures(film).value_or(0) == pictures_in(file));
    CHECK(host.asked <= connections);
  }
}

TEST_CASE("while a film waits for a line that was cut, what is here already can be played again") {
  setenv("PULSE_SERVER", "unix:/nowhere", 1);
  const std::string file(carried_demo_flower_mp4.text());
  const Host host([&, asked = 0](std::string_view request) mutable {
    return asked++ ? Answer{} : piece(file, request, file.size() / 2);
  });
  discord::server::set_base_url(host.address.substr(0, host.address.rfind('/')));
  toolkit::Context ctx;
  Player player(ctx, host.address, Kind::Video);
  const auto comes_true = [](auto holds) {
    for (int i = 0; i < 1000 && !holds(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return holds();
  };
  // Player::seek does nothing until the duration is known, and PictureThread::go_on sets that
  // before the first picture can end the loading.
  CHECK(comes_true([&] { return !player.status().loading; }));
  player.seek(0.9f);
  CHECK(comes_true([&] { return player.status().loading; }));
  player.seek(0.1f);
  // Player::seek sets the position at once, even if nothing plays there yet, so `loading` has to
  // be looked at too. Both come from one status and belong to the same moment.
  const auto plays_there = [&] {
    const Status now = player.status();
    return !now.loading && now.position > Seconds(1.5) && now.position < Seconds(3);
  };
  CHECK(comes_true(plays_there));
  discord::server::set_base_url(discord::server::DEFAULT_ADDRESS);
}

TEST_CASE("a film whose index comes last plays once it is whole when its host can't go back") {
  const std::string file = with_index_last(std::string(carried_demo_animation_0_mp4.text()));
  const Host host(in_one_piece(file));
  const NetworkFilm film(host.address);
  if (const auto early = count_pictures(film); !early)  // otherwise the file was already complete
    CHECK(refusal(early) == "the server sends it only as a whole");
  // The same order as in PictureThread::run: try it on its way, wait until it is whole, then try
  // again.
  CHECK(film.becomes_whole(NOT_GIVEN_UP));
  CHECK(count_pictures(film).value_or(0) == pictures_in(file));
  CHECK(host.asked <= 1);
}

}
