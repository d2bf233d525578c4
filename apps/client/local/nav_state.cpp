#include "local/nav_state.h"

#include "base/files.h"
#include "base/json/record.h"
#include "local/data_folders.h"

namespace nav_state {
namespace {

using json::field;

constexpr json::Fields nav_fields{
    field<&NavState::guild>("guild"),
    field<&NavState::channel>("channel"),
    field<&NavState::last_channel>("last_channel"),
    field<&NavState::collapsed>("collapsed"),
    field<&NavState::channel_scroll>("channel_scroll"),
};

files::Path file_of(Snowflake account) {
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

std::optional<NavState> load(Snowflake account) {
  const auto text = files::read(file_of(account));
  return text ? parse(*text) : std::nullopt;
}

void save(Snowflake account, const NavState& state) {
  if (data_folders::is_test_window()) return;  // several of them share one folder
  // A failure costs a scroll position; nobody needs to hear of it.
  if (const auto file = file_of(account); !file.empty()) files::replace(file, to_text(state));
}

}
