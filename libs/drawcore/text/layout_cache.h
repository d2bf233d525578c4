#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <unordered_map>

#include "drawcore/text/galley.h"

namespace drawcore::text::fonts {

class FontSystem;

// Keeps a galley as long as every frame asks for it. The hash of the job is the only key.
class LayoutCache {
 public:
  std::shared_ptr<const Galley> layout(FontSystem&, const TextJob&);
  std::shared_ptr<const Galley> layout(FontSystem&, TextJob&&);
  std::shared_ptr<const Galley> layout(FontSystem&, std::string_view, const FontSpec&, Colour, float max_width);
  void begin_frame();

 private:
  struct Entry {
    std::shared_ptr<const Galley> galley;
    uint32_t last_used = 0;
  };
  template <class MakeJob>
  const std::shared_ptr<const Galley>& find_or_make(FontSystem&, uint64_t key, const MakeJob& make_job);

  std::unordered_map<uint64_t, Entry> entries_;
  uint32_t frame_ = 0;
  TextJob single_;  // for texts of one section; its own text stays empty
};

}
