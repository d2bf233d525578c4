#pragma once

#include <functional>
#include <memory>
#include <string>

#include "media_files/source.h"

namespace player {

using GivenUp = std::function<bool()>;

// Streaming. A film or a sound on its way from the network, some megabytes ahead of those who read it: its pictures and
// its sound share one download. Redirects are followed by the rules of every other download: never to an address in the
// clear that somebody else names.
class NetworkFilm {
 public:
  explicit NetworkFilm(std::string address);
  ~NetworkFilm();  // waits for nobody
  NetworkFilm(const NetworkFilm&) = delete;

  // Whoever waits for the network returns with an error once it is given up.
  std::shared_ptr<media_files::Source> open(GivenUp) const;

  // Some hosts send a file only from its beginning, and some files can't be played so. Waits until all of it is here;
  // false: any place could be read before, or the rest never comes.
  bool becomes_whole(const GivenUp&) const;
  bool has_failed() const;

 private:
  struct State;
  class Reader;

  const std::shared_ptr<State> state_;
};

}
