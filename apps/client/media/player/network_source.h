#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "media_files/source.h"

namespace player {

// A film on its way from the network, some megabytes ahead of whoever reads it. Redirects are followed by the rules of
// every other download: never to an address in the clear that somebody else names.
class NetworkSource : public media_files::Source {
 public:
  // Once `given_up` is set, whoever waits for the network returns.
  NetworkSource(std::string address, const std::atomic<bool>& given_up);
  ~NetworkSource() override;  // waits for nobody

  Result<size_t> read(uint64_t place, std::span<char> into) override;
  std::optional<uint64_t> size() override;
  bool has_ahead(double share) override;

 private:
  struct State;

  const std::shared_ptr<State> state_;
  const std::atomic<bool>& given_up_;
};

// All of it into an open file, a gigabyte at most: for what can't be played on its way.
Result<void> download(const std::string& address, const std::atomic<bool>& given_up, int file);

}
