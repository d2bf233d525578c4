#pragma once

#include <string>

#include "toolkit/context.h"

namespace media {

// A picture that isn't uploaded yet. It can be painted by its address for as long as this lives.
class PicturePreview {
 public:
  PicturePreview(toolkit::Context, std::string bytes);
  PicturePreview(const PicturePreview&) = delete;
  ~PicturePreview();

  const std::string& address() const { return address_; }

 private:
  toolkit::Context ctx_;
  std::string address_;
};

}
