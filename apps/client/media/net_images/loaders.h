#pragma once

#include <memory>

#include "media/net_images/net_images.h"

namespace net_images {

// All that an interface needs to show pictures and animations by address. Its destructor ends its threads.
class Loaders {
 public:
  Loaders(toolkit::Context, NetImages::Settings);
  ~Loaders();
  Loaders(const Loaders&) = delete;

  void start_decoder();  // starts it before the first picture, without waiting

  struct Sizes {
    size_t files = 0, pictures = 0, animations = 0, textures = 0;
  };
  Sizes sizes() const;  // of their caches, in bytes

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}
