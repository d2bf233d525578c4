/*
 * Lists the JSON keys of the advanced settings, where the experiments form an object of their own
 * beside debug_logging.
 */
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

// read_each takes experiments as one key, so the switches inside are accepted or dropped together.
constexpr json::Fields advanced_fields{
    field<&Advanced::experiments>("experiments"),
    field<&Advanced::debug_logging>("debug_logging"),
};

}

const json::Table Experiments::table = json::table<experiment_fields>;
const json::Table Advanced::table = json::table<advanced_fields>;

}
