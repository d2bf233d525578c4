/*
 * Plays a GIF as a series of whole pictures. next() walks through the file and keeps what a
 * control block says for the picture that follows; read_picture() unpacks that picture's palette
 * numbers, undoes the frame before as it asked, and paints the new one on the canvas that all
 * frames share. So frames can only be read in order, and read_header() must come first, since it
 * moves past the header and takes the common colours.
 */
#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "imaging/bytes.h"
#include "imaging/canvas.h"
#include "imaging/formats.h"

namespace imaging {
namespace {

base::Error damaged() {
  return {"the GIF file is damaged"};
}

class Reader {
 public:
  explicit Reader(std::string_view bytes) : rest_(bytes) {}

  // False: the file has fewer bytes left, and none are taken.
  bool take(size_t count, std::string_view& bytes) {
    if (count > rest_.size()) return false;
    bytes = rest_.substr(0, count);
    rest_.remove_prefix(count);
    return true;
  }
  // Takes a run of blocks, each with its length before it. A block of length 0 ends the run.
  template <class Take> bool take_blocks(const Take& take_block) {
    std::string_view length, block;
    while (take(1, length)) {
      if (length[0] == 0) return true;
      if (!take(byte_at(length, 0), block)) return false;
      take_block(block);
    }
    return false;
  }

 private:
  std::string_view rest_;
};

size_t table_size(uint8_t flags) {
  constexpr uint8_t HAS_TABLE = 0x80;
  // The low three bits tell the number of colours, three bytes each: flags 0x81 give 3 << 2 = 12
  // bytes, four colours.
  return flags & HAS_TABLE ? size_t(3) << ((flags & 7) + 1) : 0;
}

// None: the file ends early or holds something unknown.
std::optional<uint32_t> count_frames(Reader file) {
  // Works on its own copy of the reader, so the caller's place in the file stays.
  constexpr char EXTENSION = 0x21, PICTURE = 0x2C, END = 0x3B;
  const auto skip = [](std::string_view) {};
  std::string_view bytes;
  if (!file.take(13, bytes) || !file.take(table_size(byte_at(bytes, 10)), bytes)) return {};
  uint32_t count = 0;
  while (file.take(1, bytes) && bytes[0] != END) {
    if (bytes[0] == EXTENSION) {
      if (!file.take(1, bytes)) return {};
    } else if (bytes[0] == PICTURE) {
      if (!file.take(9, bytes) || !file.take(table_size(byte_at(bytes, 8)) + 1, bytes)) return {};
      ++count;
    } else {
      return {};
    }
    if (!file.take_blocks(skip)) return {};
  }
  return count ? std::optional(count) : std::nullopt;
}

// Unpacks the pixels' palette numbers. They come as codes of growing length, each for a chain of numbers that came
// before.
class Unpacker {
 public:
  explicit Unpacker(int number_bits) : number_bits_(number_bits) { forget_chains(); }

  // Writes from `at` on, as long as there is room and something to read. False: there was an impossible code.
  bool unpack(std::string_view block, uint8_t*& at, uint8_t* end) {
    for (const char byte : block) {
      if (ended_ || at == end) return true;
      // Codes start at the lowest bit and may cross bytes and blocks, so what is left over stays
      // in bits_. At most 11 bits are left and 8 come in, so 32 are enough.
      bits_ |= uint32_t(uint8_t(byte)) << bit_count_;
      bit_count_ += 8;
      while (bit_count_ >= code_bits_ && !ended_ && at != end) {
        const uint32_t code = bits_ & ((1u << code_bits_) - 1);
        bits_ >>= code_bits_;
        bit_count_ -= code_bits_;
        if (!take(code, at, end)) return false;
      }
    }
    return true;
  }

 private:
  static constexpr uint32_t MOST_CODES = 4096, NONE = MOST_CODES;

  uint32_t clear_code() const { return 1u << number_bits_; }

  void forget_chains() {
    // Two codes after the plain numbers are reserved. With number_bits_ = 2, code 4 forgets the
    // chains, 5 ends the data, the first chain is 6, and codes start with three bits. The old
    // entries of chains_ may stay, as take() refuses codes that are not made yet.
    code_bits_ = number_bits_ + 1;
    next_ = clear_code() + 2;
    previous_ = NONE;
  }

  uint32_t length_of(uint32_t code) const { return code < clear_code() ? 1 : chains_[code].length; }

  bool take(uint32_t code, uint8_t*& at, uint8_t* end) {
    ended_ = code == clear_code() + 1;
    if (code == clear_code()) forget_chains();
    if (code == clear_code() || ended_) return true;
    // Keeps chains_ from being read where there is no entry yet. Code next_ also needs a previous
    // chain to be built from.
    if (code > next_ || (code == next_ && previous_ == NONE)) return false;

    // The code may be the one that is only now being made: the previous chain, followed by its own first number.
    const bool unfinished = code == next_;
    // With number_bits_ = 2, code 1 right after a clear and then code 6 give 1, then 1 1.
    const uint32_t known = unfinished ? previous_ : code;
    const uint32_t length = length_of(known);
    const uint8_t first = write(known, length, at, end);
    at += std::min<ptrdiff_t>(length, end - at);
    if (unfinished && at != end) *at++ = first;
    // Once all 4096 codes are in use none are added, and codes keep their 12 bits until the next
    // clear.
    if (previous_ != NONE && next_ < MOST_CODES) {
      chains_[next_] = {uint16_t(previous_), first, length_of(previous_) + 1};
      // The width grows as soon as the next code no longer fits: at 8, from three bits to four.
      if (++next_ == (1u << code_bits_) && code_bits_ < 12) ++code_bits_;
    }
    previous_ = code;
    return true;
  }

  // Writes the numbers that a code stands for, from the last to the first, and returns the first.
  uint8_t write(uint32_t code, uint32_t length, uint8_t* at, const uint8_t* end) const {
    // Numbers beyond the end are dropped, but the chain is still followed to its first number,
    // which the caller needs. Each step leads to a smaller code, so the walk ends.
    const uint32_t room = uint32_t(std::min<ptrdiff_t>(length, end - at));
    for (uint32_t place = length - 1; code >= clear_code(); --place, code = chains_[code].before)
      if (place < room) at[place] = chains_[code].last;
    if (room) at[0] = uint8_t(code);
    return uint8_t(code);
  }

  struct Chain {
    uint16_t before;
    uint8_t last;
    uint32_t length;
  };
  std::array<Chain, MOST_CODES> chains_;
  int number_bits_;
  int code_bits_ = 0, bit_count_ = 0;
  uint32_t bits_ = 0, next_ = 0, previous_ = NONE;
  bool ended_ = false;
};

// For each row of the file, its row in the picture.
std::vector<uint32_t> row_order(uint32_t height, bool interlaced) {
  std::vector<uint32_t> rows;
  rows.reserve(height);
  if (!interlaced) {
    for (uint32_t y = 0; y < height; ++y) rows.push_back(y);
    return rows;
  }
  // Five rows come as 0, 4, 2, 1, 3. A pass that starts below the picture adds none.
  constexpr struct {
    uint32_t first, step;
  } PASSES[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
  for (const auto& [first, step] : PASSES)
    for (uint32_t y = first; y < height; y += step) rows.push_back(y);
  return rows;
}

class Gif : public Animation {
 public:
  Gif(std::string_view file, Size size) : file_(file), canvas_(size.width, size.height) {
    // Frames are counted before read_header() is called, while file_ is still at the start.
    frame_count = count_frames(file_);
  }

  Result<void> read_header() {
    std::string_view header;
    if (!file_.take(13, header) || !file_.take(table_size(byte_at(header, 10)), colours_))
      return std::unexpected(damaged());
    return {};
  }

  Result<std::optional<Frame>> next() override {
    constexpr char EXTENSION = 0x21, PICTURE = 0x2C;
    std::string_view kind;
    while (file_.take(1, kind)) {
      if (kind[0] == PICTURE) return read_picture();
      if (kind[0] != EXTENSION) break;
      if (!read_extension()) return std::unexpected(damaged());
    }
    return std::nullopt;  // often the mark that ends the file is missing
  }

 private:
  struct Control {
    uint32_t hundredths = 0;
    uint8_t disposal = 0;
    int transparent = -1;
  };

  bool read_extension() {
    constexpr char CONTROL = char(0xF9);
    std::string_view kind;
    return file_.take(1, kind) && file_.take_blocks([&](std::string_view block) {
      if (kind[0] != CONTROL || block.size() < 4) return;
      const uint8_t flags = byte_at(block, 0);
      // Flags 0x09 mean disposal 2 and a transparent number in the fourth byte.
      control_ = {.hundredths = little16(block, 1),
                  .disposal = uint8_t(flags >> 2 & 7),
                  .transparent = flags & 1 ? byte_at(block, 3) : -1};
    });
  }

  Result<std::optional<Frame>> read_picture() {
    std::string_view place, own_colours, number_bits;
    if (!file_.take(9, place) || !file_.take(table_size(byte_at(place, 8)), own_colours) || !file_.take(1, number_bits))
      return std::unexpected(damaged());
    const Area area{little16(place, 0), little16(place, 2), little16(place, 4), little16(place, 6)};
    // A frame may reach over the edge, but not far, since callers estimate the work by the size of the whole picture.
    constexpr uint64_t MOST_UNSEEN = 1 << 20;
    if (uint64_t(area.width) * area.height > uint64_t(canvas_.width) * canvas_.height + MOST_UNSEEN)
      return std::unexpected(base::Error{"a frame of the GIF file is far bigger than its picture"});
    const int bits = byte_at(number_bits, 0);
    if (bits < 1 || bits > 8) return std::unexpected(damaged());

    // Comes after the size check, since a frame can claim up to 65535 by 65535 pixels.
    numbers_.assign(size_t(area.width) * area.height, 0);
    uint8_t* at = numbers_.data();
    uint8_t* const end = at + numbers_.size();
    Unpacker unpacker(bits);
    bool sound = true;
    const bool complete =
        file_.take_blocks([&](std::string_view block) { sound = sound && unpacker.unpack(block, at, end); });
    // A run that closes too soon is accepted and painted as far as it goes. One that is cut off is
    // accepted only if all pixels were already there.
    if (!sound || (!complete && at != end)) return std::unexpected(damaged());

    // The canvas is first touched here, after everything that can fail. The order matters: the
    // last frame is undone, then the undo of this one is prepared while the canvas is still
    // unpainted, and only then is it painted.
    undo_.apply(canvas_);
    // Taken out, so that a later picture without a control block does not inherit it.
    const Control control = std::exchange(control_, {});
    prepare_undo(control, seen_part(area));
    const bool interlaced = byte_at(place, 8) & 0x40;
    paint(area, own_colours.empty() ? colours_ : own_colours, control.transparent, interlaced,
          size_t(at - numbers_.data()));
    return Frame{&canvas_, control.hundredths * 10};
  }

  Area seen_part(const Area& area) const {
    // x and y are cut to the canvas first, so the subtractions cannot go below 0. On a canvas 2
    // wide, a frame 5 wide at x = 1 keeps 1.
    const uint32_t x = std::min(area.x, canvas_.width), y = std::min(area.y, canvas_.height);
    return {x, y, std::min(area.width, canvas_.width - x), std::min(area.height, canvas_.height - y)};
  }

  void prepare_undo(const Control& control, Area seen) {
    constexpr uint8_t CLEAR = 2, RESTORE = 3;
    if (control.disposal == CLEAR) undo_.clear_later(seen);
    if (control.disposal == RESTORE) undo_.restore_later(canvas_, seen);
  }

  void paint(const Area& area, std::string_view colours, int transparent, bool interlaced, size_t unpacked) {
    // Numbers beyond the colour table stay all zeros, so they paint transparent pixels.
    std::array<std::array<uint8_t, 4>, 256> palette{};
    for (size_t i = 0; i < colours.size() / 3; ++i)
      palette[i] = {byte_at(colours, i * 3), byte_at(colours, i * 3 + 1), byte_at(colours, i * 3 + 2), 255};

    const Area seen = seen_part(area);
    const uint8_t* numbers = numbers_.data();
    for (const uint32_t y : row_order(area.height, interlaced)) {
      // If the data ends early, the rest of the picture stays as it was.
      const size_t left = unpacked - std::min(unpacked, size_t(numbers - numbers_.data()));
      if (y < seen.height) {
        uint8_t* pixel = canvas_.row(seen.y + y) + size_t(seen.x) * 4;
        for (uint32_t x = 0; x < std::min<size_t>(seen.width, left); ++x, pixel += 4)
          if (numbers[x] != transparent) std::copy_n(palette[numbers[x]].data(), 4, pixel);
      }
      // Rows that are not seen have numbers too, so each row moves on by the full width of the
      // frame. With rows of 4 and 6 numbers unpacked, left is 6, then 2, then 0.
      numbers += area.width;
    }
  }

  Reader file_;
  std::string_view colours_;
  Control control_;
  Picture canvas_;
  Undo undo_;
  std::vector<uint8_t> numbers_;  // palette numbers of the frame being read
};

}

Result<Size> gif_size(std::string_view file) {
  // Width and height end at byte 10. The signature is not looked at here.
  if (file.size() < 10) return std::unexpected(damaged());
  return Size{little16(file, 6), little16(file, 8)};
}

Result<void> decode_gif(std::string_view file, std::span<uint8_t> rgba) {
  return first_frame(open_gif(file), rgba);
}

Result<std::unique_ptr<Animation>> open_gif(std::string_view file) {
  const auto size = size_of(file);
  if (!size) return std::unexpected(size.error());
  auto animation = std::make_unique<Gif>(file, *size);
  if (const auto read = animation->read_header(); !read) return std::unexpected(read.error());
  return animation;
}

}
