#include "discord/model/gif.h"

#include "base/json/record.h"

namespace discord::model {

constexpr json::Fields gif_fields{
    json::field<&Gif::url>("url"),
    json::field<&Gif::src>("src"),
    json::nullable<&Gif::gif_src>("gif_src"),
    json::nullable<&Gif::preview>("preview"),
    json::field<&Gif::width>("width"),
    json::field<&Gif::height>("height"),
};

const json::Table Gif::table = json::table<gif_fields>;

}
