#include "platform/capture/pipewire/formats.h"

#include <algorithm>
#include <span>

#include <spa/param/video/format-utils.h>

namespace capture::pipewire {
namespace {

struct Format {
  Layout layout;
  uint32_t code;
};
constexpr Format FORMATS[]{{Layout::Bgrx, SPA_VIDEO_FORMAT_BGRx}, {Layout::Bgrx, SPA_VIDEO_FORMAT_BGRA},
                           {Layout::Rgbx, SPA_VIDEO_FORMAT_RGBx}, {Layout::Rgbx, SPA_VIDEO_FORMAT_RGBA},
                           {Layout::Bgr, SPA_VIDEO_FORMAT_BGR},   {Layout::Yuy2, SPA_VIDEO_FORMAT_YUY2},
                           {Layout::Nv12, SPA_VIDEO_FORMAT_NV12}, {Layout::I420, SPA_VIDEO_FORMAT_I420}};

// A single value, or the preferred one followed by the others. For a range, those are the least and the most.
template <class T> struct Choice {
  std::span<const T> values;
  bool is_range = false;
};

template <class T> Choice<T> choice_of(const spa_pod* format, uint32_t key, uint32_t type) {
  const spa_pod_prop* property = spa_pod_find_prop(format, nullptr, key);
  if (!property) return {};
  uint32_t count = 0, kind = SPA_CHOICE_None;
  const spa_pod* first = spa_pod_get_values(&property->value, &count, &kind);
  if (first->type != type || first->size != sizeof(T)) return {};
  return {{static_cast<const T*>(SPA_POD_BODY_CONST(first)), kind == SPA_CHOICE_None ? std::min(count, 1u) : count},
          (kind == SPA_CHOICE_Range || kind == SPA_CHOICE_Step) && count >= 3};
}

std::optional<Layout> layout_of(const spa_pod* format) {
  uint32_t type = 0, subtype = 0;
  if (spa_format_parse(format, &type, &subtype) < 0 || type != SPA_MEDIA_TYPE_video) return {};
  if (subtype == SPA_MEDIA_SUBTYPE_mjpg) return Layout::Mjpeg;
  if (subtype != SPA_MEDIA_SUBTYPE_raw) return {};
  for (const uint32_t code : choice_of<uint32_t>(format, SPA_FORMAT_VIDEO_format, SPA_TYPE_Id).values)
    if (const auto known = std::ranges::find(FORMATS, code, &Format::code); known != std::end(FORMATS))
      return known->layout;
  return {};
}

void add_codes(spa_pod_builder& builder, std::span<const Layout> layouts) {
  spa_pod_frame choice;
  spa_pod_builder_prop(&builder, SPA_FORMAT_VIDEO_format, 0);
  spa_pod_builder_push_choice(&builder, &choice, SPA_CHOICE_Enum, 0);
  spa_pod_builder_id(&builder, std::ranges::find(FORMATS, layouts[0], &Format::layout)->code);  // the preferred one
  for (const auto [layout, code] : FORMATS)
    if (std::ranges::count(layouts, layout)) spa_pod_builder_id(&builder, code);
  spa_pod_builder_pop(&builder, &choice);
}

const spa_pod* format_of(spa_pod_builder& builder, std::span<const Layout> layouts, spa_rectangle least,
                         spa_rectangle most) {
  const bool is_mjpeg = layouts[0] == Layout::Mjpeg;
  const spa_fraction rate{CAMERA_FRAMES_PER_SECOND, 1}, on_change{0, 1}, fastest{1000, 1};
  spa_pod_frame object;
  spa_pod_builder_push_object(&builder, &object, SPA_TYPE_OBJECT_Format, SPA_PARAM_EnumFormat);
  spa_pod_builder_add(&builder, SPA_FORMAT_mediaType, SPA_POD_Id(SPA_MEDIA_TYPE_video), SPA_FORMAT_mediaSubtype,
                      SPA_POD_Id(is_mjpeg ? SPA_MEDIA_SUBTYPE_mjpg : SPA_MEDIA_SUBTYPE_raw), 0);
  if (!is_mjpeg) add_codes(builder, layouts);
  if (least.width == most.width)
    spa_pod_builder_add(&builder, SPA_FORMAT_VIDEO_size, SPA_POD_Rectangle(&most), 0);
  else
    spa_pod_builder_add(&builder, SPA_FORMAT_VIDEO_size, SPA_POD_CHOICE_RANGE_Rectangle(&most, &least, &most), 0);
  spa_pod_builder_add(&builder, SPA_FORMAT_VIDEO_framerate, SPA_POD_CHOICE_RANGE_Fraction(&rate, &on_change, &fastest),
                      0);
  return static_cast<const spa_pod*>(spa_pod_builder_pop(&builder, &object));
}

}

std::optional<CameraMode> read_mode(const spa_pod* format, Size wanted) {
  const auto layout = layout_of(format);
  if (!layout) return {};
  const auto [sizes, is_range] = choice_of<spa_rectangle>(format, SPA_FORMAT_VIDEO_size, SPA_TYPE_Rectangle);
  if (sizes.empty()) return {};

  CameraMode mode{.layout = *layout, .size = {sizes[0].width, sizes[0].height}};
  if (is_range && wanted != Size{})
    mode.size = {std::min(std::max(wanted.width, sizes[1].width), sizes[2].width),
                 std::min(std::max(wanted.height, sizes[1].height), sizes[2].height)};
  for (const spa_fraction rate : choice_of<spa_fraction>(format, SPA_FORMAT_VIDEO_framerate, SPA_TYPE_Fraction).values)
    mode.frames_per_second = std::max(mode.frames_per_second, double(rate.num) / std::max(rate.denom, 1u));
  return mode;
}

const spa_pod* camera_format(spa_pod_builder& builder, const CameraMode& mode) {
  const spa_rectangle size{mode.size.width, mode.size.height};
  return format_of(builder, {&mode.layout, 1}, size, size);
}

const spa_pod* screen_format(spa_pod_builder& builder) {
  constexpr Layout LAYOUTS[]{Layout::Bgrx, Layout::Rgbx};
  return format_of(builder, LAYOUTS, {1, 1}, {7680, 4320});
}

}
