/*
 * Ties the JSON keys of a reaction to its members, in the order of its table.
 */
#include "discord/model/reaction.h"

#include "base/json/record.h"

namespace discord::model {

constexpr json::Fields reaction_fields{
    json::field<&Reaction::count>("count"),
    json::field<&Reaction::me>("me"),
    json::field<&Reaction::emoji>("emoji"),
};

const json::Table Reaction::table = json::table<reaction_fields>;

}
