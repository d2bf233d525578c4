#pragma once

#include <functional>
#include <memory>
#include <string>

#include "media_files/source.h"

namespace player {

using GivenUp = std::function<bool()>;

// Streaming. Downloads a film or a sound, some megabytes ahead of its readers. Pictures and sound of a film share one
// download. Redirects follow the same rules as in every other download: never to an unencrypted address that somebody
// else names.
class NetworkFilm {
 public:
  explicit NetworkFilm(std::string address);
  ~NetworkFilm();  // doesn't wait for its thread
  NetworkFilm(const NetworkFilm&) = delete;

  // A reader that waits for the network gets an error once GivenUp returns true.
  std::shared_ptr<media_files::Source> open(GivenUp) const;

  // Some hosts only send a file from its beginning, and some files can't be played that way. Waits until all of the
  // file is here. False: waiting doesn't help, since any place could already be read or the rest never comes.
  bool becomes_whole(const GivenUp&) const;
  bool has_failed() const;

 private:
  struct State;
  class Reader;

  const std::shared_ptr<State> state_;
};

}
