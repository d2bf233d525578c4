#include <cstdlib>

#include "base/json/parse.h"
#include "base/json/record.h"
#include "base/json/salvage.h"

// Any input gives a value or an error, and all ways of reading agree on it.
namespace {

struct Record {
  uint64_t id = 0;
  int32_t position = 0;
  double weight = 0;
  std::string name;
  bool on = false;
  std::optional<std::string> nick;
  std::vector<Record> parts;
  std::map<std::string, uint8_t> counts;
  json::Value any;
};

bool read(json::Reader&, Record&);
void write(json::Writer&, const Record&);

constexpr json::Fields record_fields{
    json::Field<Record>{
        "id", [](json::Reader& reader, Record& record) { return reader.digits(record.id) || read(reader, record.id); }},
    json::field<&Record::position>("position"),
    json::field<&Record::weight>("weight"),
    json::nullable<&Record::name>("name"),
    json::field<&Record::on>("on"),
    json::field<&Record::nick>("nick"),
    json::field<&Record::parts>("parts"),
    json::field<&Record::counts>("counts"),
    json::field<&Record::any>("any"),
};

bool read(json::Reader& reader, Record& record) {
  return record_fields.read(reader, record, "Record");
}

void write(json::Writer& writer, const Record& record) {
  record_fields.write(writer, record);
}

std::string written(const Record& record) {
  json::Writer writer;
  write(writer, record);
  return writer.take();
}

void require(bool holds) {
  if (!holds) std::abort();
}

}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::string text(reinterpret_cast<const char*>(bytes), size);
  const auto value = json::parse(text);
  if (value) {
    require(*json::parse(json::to_text(*value)) == *value);
    require(*json::parse(json::to_pretty_text(*value)) == *value);
    json::Reader skipping(text);
    skipping.skip();
    require(skipping.finish());
  }

  const json::Value salvaged = json::salvage(text);
  require(value ? salvaged == *value : salvaged.kind() == json::Kind::Object);

  const auto record = json::parse_as<Record>(text);
  if (record && value) {
    json::Reader tree(*value);
    Record same;
    require(read(tree, same));
    const std::string compact = written(*record);
    require(written(json::parse_as<Record>(compact).value()) == compact);
  }
  return 0;
}
