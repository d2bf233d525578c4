#include "discord/model/profile_effect.h"

#include <algorithm>
#include <cmath>

#include "base/json/reader.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

using json::Value;

double number(const Value& value) {
  return taken<double>(value).value_or(0);
}

EffectLayer read_layer(const Value& record) {
  const double height = number(record["zIndex"]);
  return {.picture = std::string(record["src"].text()),
          .start = number(record["start"]),
          .duration = number(record["duration"]),
          .pause = number(record["loopDelay"]),
          .repeats = record["loop"].boolean(),
          .height = height == std::trunc(height) ? int64_t(height) : 0,
          .x = float(number(record["position"]["x"])),
          .y = float(number(record["position"]["y"]))};
}

}

bool read(json::Reader& reader, ProfileEffect& effect) {
  const Value product = reader.value();
  for (const Value& item : product["items"].items()) {
    if (item["effects"].kind() != json::Kind::List) continue;
    effect.still = item["reducedMotionSrc"].text();
    effect.is_still_in_background = taken<uint64_t>(item["animationType"]) == 1;
    for (const Value& record : item["effects"].items())
      if (EffectLayer layer = read_layer(record); !layer.picture.empty()) effect.layers.push_back(std::move(layer));
    std::ranges::stable_sort(effect.layers, {}, &EffectLayer::height);
    break;
  }
  return !reader.failed();
}

}
