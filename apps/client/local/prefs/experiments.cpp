#include "local/prefs/experiments.h"

#include "base/json/record.h"

namespace prefs {
namespace {

using json::field;

constexpr json::Fields experiment_fields{
    field<&Experiments::spam_warnings>("spam_warnings"),   field<&Experiments::request_log>("request_log"),
    field<&Experiments::spotify_player>("spotify_player"), field<&Experiments::emoji_sync>("emoji_sync"),
    field<&Experiments::macos_cameras>("macos_cameras"),
};

constexpr json::Fields advanced_fields{
    field<&Advanced::experiments>("experiments"),
    field<&Advanced::debug_logging>("debug_logging"),
};

}

bool read(json::Reader& reader, Experiments& experiments) {
  return experiment_fields.read(reader, experiments, "Experiments");
}

void write(json::Writer& writer, const Experiments& experiments) {
  experiment_fields.write(writer, experiments);
}

bool read(json::Reader& reader, Advanced& advanced) {
  return advanced_fields.read(reader, advanced, "Advanced");
}

void write(json::Writer& writer, const Advanced& advanced) {
  advanced_fields.write(writer, advanced);
}

}
