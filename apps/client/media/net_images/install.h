#pragma once

#include <memory>

#include "media/net_images/net_images.h"

namespace net_images {

// What an interface needs to show pictures and animations by address. When it goes, its threads have ended.
class Loaders {
 public:
  Loaders(toolkit::Context, NetImages::Settings);
  ~Loaders();
  Loaders(const Loaders&) = delete;

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}
