// talverno-uninstall [/S] [--delete-data] [--remove FOLDER]
// Asks, then removes the installation that it belongs to. With --remove, it removes the one in FOLDER without asking.
#include <filesystem>
#include <optional>
#include <span>
#include <string>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "dialogs.h"
#include "platform/installation.h"
#include "removal.h"

namespace uninstall {
namespace {

using setup::DISPLAY_NAME;

struct Options {
  std::optional<path> removal_folder;
  bool silent = false, delete_data = false, logins_stay = false;
};

Options parse_command_line(std::span<char*> arguments) {
  Options options;
  for (size_t i = 1; i < arguments.size(); ++i) {
    const std::string name = text::lower(arguments[i]);
    if (name == "/s" || name == "-s" || name == "--silent") options.silent = true;
    if (name == "--delete-data") options.delete_data = true;
    if (name == "--dir") ++i;  // an option of the installer, ignored here
    if (name == "--remove")
      options.removal_folder = ++i < arguments.size() ? std::optional(arguments[i]) : std::nullopt;
  }
  return options;
}

bool confirm(const path& folder, Options& options) {
  const bool is_open = !installation::find_running_client(folder).empty();
  const std::string note = is_open ? "\n\nTalvern is open: it is closed first." : "";
  const auto answer = setup::show_task_dialog(
      {.icon = setup::DialogIcon::Application,
       .instruction = fmt::format("Remove {}?", DISPLAY_NAME),
       .content = fmt::format("This removes {} and its shortcuts from this computer.{}", DISPLAY_NAME, note),
       .accept = "Remove",
       .has_cancel = true,
       .check_text = "Also delete my settings, cache and saved login",
       .checked = options.delete_data});
  options.delete_data = answer.checked;
  return answer.accepted;
}

bool close_or_give_up(const path& folder, const Options& options) {
  while (!close_client(folder))
    if (options.silent || !setup::ask_retry(fmt::format("{} is still running", DISPLAY_NAME),
                                            "Close it (also from the tray icon), then choose Retry."))
      return false;
  return true;
}

int fail(const Options& options, std::string why) {
  if (!options.silent) setup::show_error(fmt::format("{} wasn't removed", DISPLAY_NAME), std::move(why));
  return 1;
}

void tell_outcome(const path& folder, const Options& options) {
  std::string note = options.delete_data ? "Your settings, cache and saved login were deleted too."
                                         : "Your settings and login are kept, in case you install it again.";
  if (options.logins_stay)
    note =
        "Your settings and cache were deleted too. The system's credential store is locked or doesn't answer: a saved "
        "login may still be there.";
  if (std::error_code unknown; std::filesystem::exists(folder, unknown))
    note += fmt::format("\n\nThe folder {} holds other files and was left in place.", folder.native());
  setup::show_message(fmt::format("{} was removed", DISPLAY_NAME), std::move(note));
}

int run(Options options) {
  std::error_code unknown;
  const auto folder = options.removal_folder ? options.removal_folder : installation::own_folder();
  if (!folder || !std::filesystem::is_directory(*folder / installation::VERSIONS, unknown)) {
    fmt::print(stderr, "{} isn't installed {}\n", DISPLAY_NAME, folder ? "there" : "here");
    return 1;
  }
  if (!options.removal_folder && !options.silent && !confirm(*folder, options)) return 0;
  // Checked first: if the files can't be deleted, the user must not lose the running client, the settings and the
  // logins.
  const std::string stays = fmt::format("Files in {} can't be deleted.", folder->native());
  if (!may_remove(*folder)) return fail(options, stays);
  if (!close_or_give_up(*folder, options))
    return fail(options, fmt::format("Files in {} are still in use.", folder->native()));

  // Done before the installation is deleted: the client itself signs out, and one of its modules reaches the desktop's
  // secrets.
  if (options.delete_data) {
    sign_out_saved_accounts(*folder);
    options.logins_stay = !delete_user_data();
  }
  if (!remove_installation(*folder)) return fail(options, stays);
  if (!options.silent) tell_outcome(*folder, options);
  return 0;
}

}
}

int main(int count, char** arguments) {
  return uninstall::run(uninstall::parse_command_line({arguments, size_t(count)}));
}
