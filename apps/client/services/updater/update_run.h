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
  std::function<void(UpdateState)> tell{};  // is told Downloading and Installing
};

void remove_abandoned_downloads();  // left by clients that ended during a download

// Fetches, checks and runs the installer of a newer release. Returns the newly installed version; none: there is no
// newer one. Errors are translated. Blocks its thread while the installer runs.
net::Task<Result<std::optional<std::string>>> run_updater(const UpdateRun&);

}
