#pragma once

#include <cstddef>
#include <limits>
#include <span>
#include <string_view>

#include "ui/widgets/choices.h"
#include "ui/widgets/shades.h"

namespace ui {

struct TabLook {
  float height = 0, gap = 0;
  float padding = 0;  // left and right of the text
  FontSpec font{};
  float text_rise = 0;  // how far the text is above the middle
  Shades ink{}, fill{};
  Colour selected_ink{}, selected_fill{};
  Shades underline{};
  Colour selected_underline{};
  float widest = std::numeric_limits<float>::infinity();  // longer captions are cut
};

// The two usual looks: copy one and change a field.
TabLook underlined_tabs();
TabLook pill_tabs();

// A tab strip. True in the pass in which another tab was chosen.
template <class T> bool tabs(Ui&, T& value, Choices<T>, const TabLook& = underlined_tabs());

// One tab, for a strip whose tabs differ in their looks or count something in a red badge.
Response tab(Ui&, const Caption&, bool selected, const TabLook&, size_t badge = 0);

// For a strip that is drawn tab by tab: makes all captions smaller, and cuts the longest only if they still don't fit.
void fit_captions(Ui&, TabLook&, std::span<const std::string_view> captions, float room);

Chosen choose_in_tabs(Ui&, const ChoiceList&, TabLook);

template <class T> bool tabs(Ui& ui, T& value, Choices<T> choices, const TabLook& look) {
  return choose<T>(value, choices, [&](const ChoiceList& list) { return choose_in_tabs(ui, list, look); });
}

}
