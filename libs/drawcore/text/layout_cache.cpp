/*
 * Finds the galley for a text job by its hash and lays it out on a miss. The layout overloads
 * round the width, make a key and end in find_or_make, which stamps the entry with the current
 * frame. begin_frame must run once a frame, since it is what drops entries.
 */
#include "drawcore/text/layout_cache.h"

#include <cmath>

#include "drawcore/text/job_hash.h"
#include "drawcore/text/layout/layout.h"

namespace drawcore::text::fonts {

template <class MakeJob>
const std::shared_ptr<const Galley>& LayoutCache::find_or_make(FontSystem& fonts, uint64_t key,
                                                               const MakeJob& make_job) {
  Entry& entry = entries_[key];
  entry.last_used = frame_;
  // The galley is null in a new entry, so make_job and the layout run on a miss alone.
  if (!entry.galley)
    entry.galley =
        std::make_shared<const Galley>(text_layout::layout_galley(fonts, std::make_shared<const TextJob>(make_job())));
  return entry.galley;
}

// Widths are rounded to whole points, so that texts are laid out less often while a window is resized.
std::shared_ptr<const Galley> LayoutCache::layout(FontSystem& fonts, const TextJob& job) {
  if (std::isfinite(job.max_width) && job.max_width != std::round(job.max_width)) return layout(fonts, TextJob(job));
  return find_or_make(fonts, hash(job), [&] { return job; });
}

std::shared_ptr<const Galley> LayoutCache::layout(FontSystem& fonts, TextJob&& job) {
  if (std::isfinite(job.max_width)) job.max_width = std::round(job.max_width);
  // The key is computed before the lambda can move the job away.
  return find_or_make(fonts, hash(job), [&] { return std::move(job); });
}

std::shared_ptr<const Galley> LayoutCache::layout(FontSystem& fonts, std::string_view text, const FontSpec& font,
                                                  Colour colour, float max_width) {
  single_.sections.resize(1);
  single_.sections[0].end = text.size();
  single_.sections[0].format.font = font;
  single_.sections[0].format.colour = colour;
  single_.max_width = std::isfinite(max_width) ? std::round(max_width) : max_width;
  // A hit copies no text, because the text is hashed beside single_. The key equals that of a
  // whole job with this text.
  return find_or_make(fonts, hash(text, single_), [&] {
    TextJob job = single_;
    job.text = text;
    return job;
  });
}

void LayoutCache::begin_frame() {
  // This must come before the increment: it compares with the frame that has just ended.
  std::erase_if(entries_, [this](const auto& entry) { return entry.second.last_used != frame_; });
  ++frame_;
}

}
