#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>

// Where the main window was, for the next start.
namespace window_place {

// The restored window with its frame, in pixels of the whole desktop.
struct Placement {
  int32_t x = 0, y = 0, width = 0, height = 0;
  bool maximized = false;

  bool operator==(const Placement&) const = default;
};

// window.json, or nothing for a demo and for test windows: they neither read nor write one.
std::filesystem::path file(bool demo);
std::optional<Placement> load(const std::filesystem::path&);
void save(const std::filesystem::path&, const Placement&);

// Moved and shrunk into the work area that holds most of it. A window outside of all monitors goes to the middle of the
// first one.
Placement fit(const Placement&, std::span<const Placement> work_areas);

}
