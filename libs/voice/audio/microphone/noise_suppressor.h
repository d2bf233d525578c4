#pragma once

#include <memory>

#include "voice/audio/block.h"

namespace voice::audio {

// A neural network that keeps speech and removes the rest: fans, keys, the street. It delays by 10 ms.
class NoiseSuppressor {
 public:
  NoiseSuppressor();
  ~NoiseSuppressor();

  void process(Block&);

 private:
  struct Model;
  std::unique_ptr<Model> model_;
};

}
