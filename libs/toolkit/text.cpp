#include <algorithm>
#include <cmath>
#include <utility>

#include "toolkit/region.h"
#include "toolkit/ui.h"

namespace toolkit {

using drawcore::PLACEHOLDER_COLOUR;
using drawcore::text::SectionFormat;

Text::Text(const char* text) : content_(std::string(text)) {}
Text::Text(std::string text) : content_(std::move(text)) {}
Text::Text(std::string_view text) : content_(std::string(text)) {}
Text::Text(TextJob job) : content_(std::move(job)) {}
Text::Text(GalleyRef galley) : content_(std::move(galley)) {}

Text&& Text::size(float size) && {
  size_ = size;
  return std::move(*this);
}
Text&& Text::family(FontFamily family) && {
  family_ = std::move(family);
  return std::move(*this);
}
Text&& Text::family(const char* named) && {
  family_ = FontFamily::named(named);
  return std::move(*this);
}
Text&& Text::font(FontSpec font) && {
  size_ = font.size;
  family_ = std::move(font.family);
  return std::move(*this);
}
Text&& Text::colour(Colour colour) && {
  colour_ = colour;
  return std::move(*this);
}
Text&& Text::line_height(float height) && {
  line_height_ = height;
  return std::move(*this);
}
Text&& Text::letter_spacing(float points) && {
  letter_spacing_ = points;
  return std::move(*this);
}
Text&& Text::underline(bool on) && {
  underline_ = on;
  return std::move(*this);
}
Text&& Text::strike(bool on) && {
  strike_ = on;
  return std::move(*this);
}
Text&& Text::italics(bool on) && {
  italics_ = on;
  return std::move(*this);
}
Text&& Text::background(Colour colour) && {
  background_ = colour;
  return std::move(*this);
}
Text&& Text::own_direction() && {
  own_direction_ = true;
  return std::move(*this);
}

std::string Text::plain() const {
  if (const auto* text = std::get_if<std::string>(&content_)) return *text;
  if (const auto* job = std::get_if<TextJob>(&content_)) return job->text;
  return std::get<GalleyRef>(content_)->job->text;
}

TextJob Text::job(Ui& ui) const {
  if (const auto* job = std::get_if<TextJob>(&content_)) return *job;
  if (const auto* galley = std::get_if<GalleyRef>(&content_)) return *(*galley)->job;
  const Colour colour = colour_.value_or(PLACEHOLDER_COLOUR);
  const float size = size_.value_or(ui.region().style->text_size);
  const LineStyle line{std::max(1.f, std::round(size / 14)), colour};
  const SectionFormat format{.font = {size, family_.value_or(FontFamily{})},
                             .letter_spacing = letter_spacing_,
                             .line_height = line_height_,
                             .colour = colour,
                             .background = background_,
                             .italics = italics_,
                             .underline = underline_ ? line : LineStyle{},
                             .strike = strike_ ? line : LineStyle{},
                             .align = ui.region().is_row() ? Align::Center : Align::Max};
  TextJob job{.own_direction = own_direction_};
  job.append(std::get<std::string>(content_), 0, format);
  return job;
}

GalleyRef Text::layout(Ui& ui, float wrap_width, bool one_row) const {
  if (const auto* galley = std::get_if<GalleyRef>(&content_)) return *galley;
  TextJob text = job(ui);
  text.max_width = std::min(text.max_width, wrap_width);
  if (one_row) {
    text.max_rows = 1;
    text.break_anywhere = true;
    text.break_on_newline = false;
  }
  return ui.painter().layout(std::move(text));
}

}
