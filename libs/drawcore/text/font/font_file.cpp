/*
 * Turns the bytes of a font into a FreeType face for outlines and a HarfBuzz font for glyph ids,
 * advances and kerning. The lookups go through open(), which builds both at its first call and
 * remembers a failure too. Both libraries read the bytes in place, so these have to outlive them.
 * Only map_font_file() takes a lock; a FontFile expects one thread at a time.
 */
#include "drawcore/text/font/font_file.h"

#include <algorithm>
#include <map>
#include <mutex>

#include <fcntl.h>
#include <ft2build.h>
#include <hb-ot.h>
#include <hb.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include FT_FREETYPE_H

#include "base/log.h"

namespace drawcore::text::font {
namespace {

using Bytes = std::span<const uint8_t>;

Bytes map_file(const std::filesystem::path& path) {
  const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return {};
  struct stat status{};
  void* bytes = MAP_FAILED;
  // mmap refuses a length of zero, so an empty file counts as unreadable.
  if (::fstat(file, &status) == 0 && status.st_size > 0)
    bytes = ::mmap(nullptr, size_t(status.st_size), PROT_READ, MAP_PRIVATE, file, 0);
  ::close(file);
  if (bytes == MAP_FAILED) return {};
  return {static_cast<const uint8_t*>(bytes), size_t(status.st_size)};
}

Bytes bytes_of(const FontData& data) {
  if (const auto* lasting = std::get_if<Bytes>(&data.bytes)) return *lasting;
  if (const auto* path = std::get_if<std::filesystem::path>(&data.bytes)) return map_font_file(*path);
  const auto& owned = std::get<std::shared_ptr<const std::vector<uint8_t>>>(data.bytes);
  return owned ? Bytes(*owned) : Bytes();
}

// Finds the first range that ends at or after c, so the ranges must be sorted and apart. With
// 0x20-0x7E and 0xA0-0xFF, 0x90 finds the second, which starts too late: false.
bool serves(const FontData& data, char32_t c) {
  if (data.serves.empty()) return true;
  const auto range = std::ranges::lower_bound(data.serves, c, {}, &CharRange::last);
  return range != data.serves.end() && range->first <= c;
}

// Outside the -32767 to 32767 that measure_kerning() returns, so a measured value is never taken
// for a missing one.
constexpr int16_t UNKNOWN = -32768;
constexpr char32_t ASCII_END = 0x80;

}

struct FontFile::Opened {
  FT_Library library = nullptr;
  FT_Face outlines = nullptr;
  hb_font_t* shaper = nullptr;

  explicit Opened(Bytes bytes, uint32_t index) {
    if (FT_Init_FreeType(&library) != 0) return;
    if (FT_New_Memory_Face(library, bytes.data(), FT_Long(bytes.size()), FT_Long(index & 0xFFFF), &outlines) != 0) {
      outlines = nullptr;
      return;
    }
    hb_blob_t* blob = hb_blob_create(reinterpret_cast<const char*>(bytes.data()), unsigned(bytes.size()),
                                     HB_MEMORY_MODE_READONLY, nullptr, nullptr);
    hb_face_t* face = hb_face_create(blob, index);
    shaper = hb_font_create(face);
    // The font holds the face and the face holds the blob, so the local references can go.
    hb_face_destroy(face);
    hb_blob_destroy(blob);
  }
  ~Opened() {
    hb_font_destroy(shaper);
    // Before the library, which would free the face itself and leave this pointer dangling.
    if (outlines) FT_Done_Face(outlines);
    if (library) FT_Done_FreeType(library);
  }
  Opened(const Opened&) = delete;
  Opened& operator=(const Opened&) = delete;
};

Bytes map_font_file(const std::filesystem::path& path) {
  static std::mutex mutex;
  static std::map<std::filesystem::path, Bytes> mapped;
  const std::lock_guard lock(mutex);
  auto known = mapped.find(path);
  // A failure is kept as an empty span and not tried again.
  if (known == mapped.end()) known = mapped.emplace(path, map_file(path)).first;
  return known->second;
}

FontFile::FontFile(std::string name, FontData data) : name_(std::move(name)), data_(std::move(data)) {}
FontFile::~FontFile() = default;

FontFile::Opened* FontFile::open() {
  if (tried_) return opened_.get();
  tried_ = true;
  const Bytes bytes = bytes_of(data_);
  if (bytes.empty()) return nullptr;
  auto opened = std::make_unique<Opened>(bytes, data_.face_index);
  const FT_Face face = opened->outlines;
  if (!face || !opened->shaper || !FT_IS_SCALABLE(face) || face->units_per_EM < 16) {
    log::warn("drawcore::text::font", "font {} can't be read: its letters come from others", name_);
    return nullptr;
  }
  em_ = float(hb_face_get_upem(hb_font_get_face(opened->shaper)));
  const float em = face->units_per_EM;
  const float height = float(face->height) / em;
  // In 1000 units, 900, -200 and a height of 1200 give 0.9, -0.2 and a gap of 0.1. An ascent not
  // above the descent brings the defaults back.
  metrics_ = {float(face->ascender) / em, float(face->descender) / em, 0};
  if (metrics_.ascent - metrics_.descent <= 0) metrics_ = {};
  metrics_.line_gap = std::max(0.f, height - (metrics_.ascent - metrics_.descent));
  opened_ = std::move(opened);
  return opened_.get();
}

uint32_t FontFile::glyph_id(char32_t c) {
  if (!serves(data_, c)) return 0;
  if (data_.recipe) {
    const GlyphRecipe* recipe = data_.recipe(c);
    return recipe && open() ? 1 : 0;
  }
  hb_codepoint_t glyph = 0;
  hb_font_t* font = shaper();
  return font && hb_font_get_nominal_glyph(font, c, &glyph) ? glyph : 0;
}

const FontFile::Metrics& FontFile::metrics() {
  open();
  return metrics_;
}

float FontFile::advance(uint32_t glyph_id) {
  // The shaper must have opened, as a nonzero glyph_id() shows.
  return data_.recipe ? 1 : float(hb_font_get_glyph_h_advance(shaper(), glyph_id)) / em_;
}

float FontFile::kerning(char32_t left, char32_t right) {
  if (data_.recipe) return 0;
  // Points into a table while measure_kerning() runs, which leaves both tables alone. 'A' before
  // 'V' is entry 65 * 128 + 86 = 8406.
  int16_t* known = nullptr;
  if (left < ASCII_END && right < ASCII_END) {
    if (ascii_kerning_.empty()) ascii_kerning_.assign(ASCII_END * ASCII_END, UNKNOWN);
    known = &ascii_kerning_[left * ASCII_END + right];
  } else {
    known = &kerning_.try_emplace(uint64_t(left) << 32 | right, UNKNOWN).first->second;
  }
  if (*known == UNKNOWN) *known = measure_kerning(left, right);
  return float(*known) / em_;
}

FT_FaceRec_* FontFile::outlines() {
  const Opened* opened = open();
  return opened ? opened->outlines : nullptr;
}

hb_font_t* FontFile::shaper() {
  const Opened* opened = open();
  return opened ? opened->shaper : nullptr;
}

}
