#include "local/nav_state.h"

#include "base/files.h"
#include "base/json/record.h"
#include "local/data_folders.h"

namespace nav_state {
namespace {

using json::field;

// The file has one list for both: an opened category stands there with all bits of its id turned round.
bool read_collapsed(json::Reader& reader, NavState& state) {
  constexpr uint64_t HIGHEST_BIT = uint64_t(1) << 63;  // no id is that large
  std::vector<Snowflake> entries;
  if (!read(reader, entries)) return false;
  for (const Snowflake entry : entries) {
    const bool is_opened = entry.value & HIGHEST_BIT;
    state.collapsed[is_opened ? Snowflake{~entry.value} : entry] = !is_opened;
  }
  return true;
}

void write_collapsed(json::Writer& writer, const NavState& state) {
  std::vector<Snowflake> entries;
  for (const auto& [category, collapsed] : state.collapsed)
    entries.push_back(collapsed ? category : Snowflake{~category.value});
  write(writer, entries);
}

constexpr json::Fields nav_fields{
    field<&NavState::guild>("guild"),
    field<&NavState::channel>("channel"),
    field<&NavState::last_channel>("last_channel"),
    json::Field<NavState>{"collapsed", read_collapsed, write_collapsed},
    field<&NavState::channel_scroll>("channel_scroll"),
};

files::Path file_of(const AccountId& account) {
  const auto folder = data_folders::of_account(account);
  return folder.empty() ? folder : folder / "nav.json";
}

}

std::optional<NavState> parse(std::string_view text) {
  json::Reader reader(text);
  NavState state;
  if (nav_fields.read(reader, state, "NavState") && reader.finish()) return state;
  return {};
}

std::string to_text(const NavState& state) {
  json::Writer writer;
  nav_fields.write(writer, state);
  return writer.take();
}

std::optional<NavState> load(const AccountId& account) {
  const auto text = files::read(file_of(account));
  return text ? parse(*text) : std::nullopt;
}

void save(const AccountId& account, const NavState& state) {
  if (data_folders::is_test_window()) return;  // several of them share one folder
  // A failure costs a scroll position; nobody needs to hear of it.
  if (const auto file = file_of(account); !file.empty()) files::replace(file, to_text(state));
}

}
