#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "drawcore/text/font_catalog.h"

struct FT_FaceRec_;
struct hb_font_t;

namespace drawcore::text::font {

// Each file is mapped once and stays mapped until the program ends. Any thread. Empty: it is missing or can't be read.
std::span<const uint8_t> map_font_file(const std::filesystem::path&);

// A font of the catalog, opened when a letter first needs it. All its sizes share it. Lengths are in em, y downwards.
class FontFile {
 public:
  FontFile(std::string name, FontData);
  ~FontFile();
  FontFile(const FontFile&) = delete;
  FontFile& operator=(const FontFile&) = delete;

  const std::string& name() const { return name_; }
  const FontData& data() const { return data_; }

  // 0: the font can't draw it. Characters outside data().serves never open the font.
  uint32_t glyph_id(char32_t);

  struct Metrics {
    float ascent = 0.9f, descent = -0.2f, line_gap = 0;
  };
  const Metrics& metrics();
  float advance(uint32_t glyph_id);
  float kerning(char32_t left, char32_t right);

  // None: the file is missing or broken.
  FT_FaceRec_* outlines();
  hb_font_t* shaper();
  float em() const { return em_; }  // in the shaper's units

 private:
  struct Opened;
  Opened* open();
  int16_t measure_kerning(char32_t left, char32_t right);

  std::string name_;
  FontData data_;
  bool tried_ = false;
  std::unique_ptr<Opened> opened_;
  float em_ = 1000;
  Metrics metrics_;
  std::vector<int16_t> ascii_kerning_;
  std::unordered_map<uint64_t, int16_t> kerning_;
};

}
