#include "platform/system_fonts.h"

#include <algorithm>
#include <memory>
#include <tuple>

#include <fontconfig/fontconfig.h>

#include "base/text/strings.h"

namespace system_fonts {
namespace {

template <class T> using Owned = std::unique_ptr<T, void (*)(T*)>;

const char* text_of(FcPattern* font, const char* property, int place = 0) {
  FcChar8* text = nullptr;
  return FcPatternGetString(font, property, place, &text) == FcResultMatch ? reinterpret_cast<char*>(text) : nullptr;
}

int number_of(FcPattern* font, const char* property, int usual) {
  FcPatternGetInteger(font, property, 0, &usual);
  return usual;
}

// For weights up to 500, lighter faces are preferred to heavier ones. But from 400 on, those up to 500 come first.
std::pair<int, int> weight_rank(int weight, int wanted) {
  const int distance = std::abs(weight - wanted);
  if (wanted > 500) return {weight < wanted, distance};
  if (wanted < 400) return {weight > wanted, distance};
  return {weight > 500 ? 2 : weight < wanted, distance};
}

}

std::vector<Face> installed_faces(const std::filesystem::path& own_folder) {
  constexpr std::string_view ENDINGS[] = {".ttf", ".otf", ".ttc", ".otc"};
  constexpr int MOST_FACES_A_FILE = 64;  // higher numbers are the named instances of variable fonts

  const Owned<FcConfig> config(FcInitLoadConfigAndFonts(), FcConfigDestroy);
  if (!config) return {};
  if (!own_folder.empty()) FcConfigAppFontAddDir(config.get(), reinterpret_cast<const FcChar8*>(own_folder.c_str()));
  const Owned<FcPattern> any(FcPatternCreate(), FcPatternDestroy);
  const Owned<FcObjectSet> wanted(FcObjectSetBuild(FC_FILE, FC_INDEX, FC_FAMILY, FC_WEIGHT, FC_SLANT, nullptr),
                                  FcObjectSetDestroy);
  const Owned<FcFontSet> fonts(FcFontList(config.get(), any.get(), wanted.get()), FcFontSetDestroy);
  if (!fonts) return {};

  std::vector<Face> faces;
  for (FcPattern* font : std::span(fonts->fonts, fonts->nfont)) {
    const char* file = text_of(font, FC_FILE);
    const int index = number_of(font, FC_INDEX, 0);
    if (!file || !text::has_ending(file, ENDINGS) || index >= MOST_FACES_A_FILE) continue;
    Face& face = faces.emplace_back(Face{.file = file,
                                         .index = uint32_t(index),
                                         .weight = FcWeightToOpenType(number_of(font, FC_WEIGHT, FC_WEIGHT_REGULAR)),
                                         .italic = number_of(font, FC_SLANT, FC_SLANT_ROMAN) != FC_SLANT_ROMAN});
    while (const char* family = text_of(font, FC_FAMILY, int(face.families.size()))) face.families.push_back(family);
  }
  // A face such as "Sans Condensed" also has the name "Sans". The face that only has that name comes first.
  std::ranges::sort(faces, {},
                    [](const Face& face) { return std::tuple(face.families.size(), face.file, face.index); });
  return faces;
}

const Face& best_face(std::span<const Face> family, int weight, bool italic) {
  return *std::ranges::min_element(
      family, {}, [&](const Face& face) { return std::pair(face.italic != italic, weight_rank(face.weight, weight)); });
}

}
