#include "discord/model/reaction.h"

#include "base/json/record.h"

namespace discord::model {

constexpr json::Fields reaction_fields{
    json::field<&Reaction::count>("count"),
    json::field<&Reaction::me>("me"),
    json::field<&Reaction::emoji>("emoji"),
};

bool read(json::Reader& reader, Reaction& reaction) {
  return reaction_fields.read(reader, reaction, "Reaction");
}

void write(json::Writer& writer, const Reaction& reaction) {
  reaction_fields.write(writer, reaction);
}

}
