#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "base/result.h"
#include "net/task.h"
#include "services/updater/release.h"
#include "services/updater/update_state.h"

namespace updater {

struct UpdateRun {
  ReleaseSite site;
  std::filesystem::path install_dir;
  std::string current_version;
  std::function<void(UpdateState)> tell{};  // Downloading and Installing
};

void remove_abandoned_downloads();  // of clients that ended in the middle of one

// Fetches, checks and runs the installer of a newer release. Answers the version that is installed now; none: there is
// no newer one. Errors are translated. Blocks its thread while the installer runs.
net::Task<Result<std::optional<std::string>>> run_updater(const UpdateRun&);

}
