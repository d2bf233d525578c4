/*
 * Plays an animated PNG by building a small still PNG for each frame and giving it to decode().
 * read_up_to_first_frame() must run once before next(): it sets the canvas's size, collects the
 * colour chunks and stops in front of the first picture data. next() gathers data chunks until the
 * following control chunk or the end shows that the frame is complete, and paint() puts it on the
 * canvas. The canvas and the pending undo carry over from one frame to the next.
 */
#include <algorithm>
#include <string>
#include <utility>

#include <zlib.h>

#include "imaging/bytes.h"
#include "imaging/canvas.h"
#include "imaging/formats.h"
#include "imaging/png_chunks.h"

// The PNG library only knows still pictures. But each frame of an animated PNG consists of the parts of a PNG file.
// This puts them together, decodes the result, and paints it over the frames before it.
namespace imaging {
namespace {

void append_big32(std::string& file, uint32_t number) {
  for (const int shift : {24, 16, 8, 0}) file += char(number >> shift);
}

// The length counts the content alone, but the checksum covers the type too. So IEND has length 0
// and a checksum over four bytes.
void append_chunk(std::string& file, std::string_view type, std::string_view content) {
  append_big32(file, uint32_t(content.size()));
  const size_t begin = file.size();
  file.append(type).append(content);
  const std::string_view sealed = std::string_view(file).substr(begin);
  append_big32(file, uint32_t(crc32(0, reinterpret_cast<const Bytef*>(sealed.data()), uInt(sealed.size()))));
}

// The order matters: these are the values 0, 1 and 2 of the byte in the file.
enum Disposal : uint8_t { Keep, Clear, Restore };

struct FrameControl {
  Area area;
  uint32_t milliseconds = 0;
  uint8_t disposal = Keep;
  bool over = false;  // true: blended over the canvas; false: replaces it
};

// The first four bytes are a sequence number, so the width starts at 4. None if the chunk is too
// short.
std::optional<FrameControl> read_control(std::string_view bytes) {
  if (bytes.size() < 26) return {};
  const uint32_t numerator = big16(bytes, 20), denominator = big16(bytes, 22);
  return FrameControl{
      .area = {big32(bytes, 12), big32(bytes, 16), big32(bytes, 4), big32(bytes, 8)},
      .milliseconds = numerator * 1000 / (denominator ? denominator : 100),
      .disposal = byte_at(bytes, 24),
      .over = byte_at(bytes, 25) == 1,
  };
}

class AnimatedPng : public Animation {
 public:
  // `rest`: all after the header chunk
  AnimatedPng(std::string_view header, std::string_view rest) : header_(header), rest_(rest) {}

  Result<void> read_up_to_first_frame() {
    const auto size = checked_size(big32(header_, 0), big32(header_, 4));
    if (!size) return std::unexpected(size.error());
    canvas_ = {size->width, size->height};
    bool animated = false;
    // The chunks before the first picture define the colours of all frames.
    for (std::string_view after = rest_; const auto chunk = take_png_chunk(after); rest_ = after) {
      // Returns before rest_ moves past this chunk, so next() finds it again.
      if (chunk->type == "IDAT") {
        // A still picture gets a control that covers the canvas, and next() then returns it as the
        // single frame.
        if (!animated) control_ = FrameControl{.area = {0, 0, canvas_.width, canvas_.height}};
        return {};
      }
      if (chunk->type == "acTL" && chunk->content.size() >= 4) {
        animated = true;
        if (const uint32_t count = big32(chunk->content, 0)) frame_count = count;
      } else if (chunk->type == "fcTL") {
        control_ = read_control(chunk->content);
      } else if (chunk->type == "PLTE" || chunk->type == "tRNS" || chunk->type == "gAMA" || chunk->type == "sRGB") {
        // Kept as complete chunks, ready to be inserted into the file of each frame.
        append_chunk(colours_, chunk->type, chunk->content);
      }
    }
    return std::unexpected(base::Error{"the PNG file holds no picture"});
  }

  Result<std::optional<Frame>> next() override {
    std::string pixels;  // as chunks
    while (const auto chunk = take_png_chunk(rest_)) {
      if (chunk->type == "fcTL") {
        const auto following = read_control(chunk->content);
        // No data yet, so this chunk describes the frame that is about to begin.
        if (pixels.empty()) {
          control_ = following;
          continue;
        }
        // The data belongs to the control before this chunk, so it is painted before control_
        // changes. There is one, because without it no data is collected.
        const auto frame = paint(*control_, pixels);
        control_ = following;
        return frame;
      }
      // Without a control chunk before it, the first picture is for programs that know no animations.
      if (!control_) continue;
      if (chunk->type == "IDAT") append_chunk(pixels, "IDAT", chunk->content);
      // fdAT is IDAT with a sequence number of four bytes in front.
      if (chunk->type == "fdAT" && chunk->content.size() >= 4) append_chunk(pixels, "IDAT", chunk->content.substr(4));
      if (chunk->type == "IEND") break;
    }
    // Further calls then find no chunks and return no frame.
    rest_ = {};
    if (pixels.empty()) return std::nullopt;
    return paint(*std::exchange(control_, {}), pixels);
  }

 private:
  Result<std::optional<Frame>> paint(const FrameControl& control, std::string_view pixels) {
    // The frame before stays on the canvas until now, because the caller may still be reading it.
    undo_.apply(canvas_);
    const Area& area = control.area;
    if (!area.inside(canvas_)) return std::unexpected(base::Error{"a frame of the PNG file lies outside of it"});

    std::string file(PNG_SIGNATURE), header;
    append_big32(header, area.width);
    append_big32(header, area.height);
    // The frame's own size replaces the first 8 bytes of the header; the other 5, such as depth
    // and colour type, are the same for all frames.
    append_chunk(file, "IHDR", header.append(header_.substr(8)));
    file.append(colours_).append(pixels);
    append_chunk(file, "IEND", "");
    const auto picture = decode(file);
    if (!picture) return std::unexpected(picture.error());

    if (control.disposal == Clear) undo_.clear_later(area);
    // Has to copy the area before the new frame is painted there.
    if (control.disposal == Restore) undo_.restore_later(canvas_, area);
    if (control.over)
      paint_over(canvas_, *picture, area);
    else
      copy_into(canvas_, *picture, area);
    // Points to the shared canvas, so the next call changes these pixels.
    return Frame{&canvas_, control.milliseconds};
  }

  // Views into the caller's file, which has to outlive the animation.
  std::string_view header_, rest_;
  std::string colours_;
  std::optional<FrameControl> control_;
  Picture canvas_;
  Undo undo_;
};

}

bool is_animated_png(std::string_view file) {
  if (!file.starts_with(PNG_SIGNATURE)) return false;
  file.remove_prefix(PNG_SIGNATURE.size());
  while (const auto chunk = take_png_chunk(file)) {
    if (chunk->type == "acTL") return true;
    // The animation chunk must come before the picture data, so the search can end here.
    if (chunk->type == "IDAT") return false;
  }
  return false;
}

Result<std::unique_ptr<Animation>> open_apng(std::string_view file) {
  file.remove_prefix(std::min(PNG_SIGNATURE.size(), file.size()));
  const auto header = take_png_chunk(file);
  // Exactly this size, so the reads at 0 and 4 and the cut at 8 stay inside the header.
  constexpr size_t HEADER_SIZE = 13;
  if (!header || header->type != "IHDR" || header->content.size() != HEADER_SIZE)
    return std::unexpected(base::Error{"the PNG file has no header"});
  auto animation = std::make_unique<AnimatedPng>(header->content, file);
  if (const auto read = animation->read_up_to_first_frame(); !read) return std::unexpected(read.error());
  return animation;
}

}
