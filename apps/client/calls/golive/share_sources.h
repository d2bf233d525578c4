#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "calls/golive/frame_textures.h"

// The state of the Go Live dialog. Sources and thumbnails fill in by themselves.
namespace golive {

using app::App;

inline constexpr const char* LOG = "talverno::golive";

struct ShareChoice {
  voice::ShareSource source;
  uint32_t height = 720;  // 0: the source's
  uint32_t frames_per_second = 30;
  bool with_audio = true;
};

enum class SourceTab : uint8_t { Screens, Applications };

struct GoLiveDialog {
  // None: loading. If voice::desktop_picks_source(), the desktop shows its own picker, and the list has only the source
  // that was chosen there.
  std::optional<Result<std::vector<voice::ShareSource>>> sources;
  std::map<std::string, FrameTexture> thumbnails;  // by source id
  std::optional<std::string> selected;
  SourceTab tab = SourceTab::Screens;
  uint32_t height = 720;  // 0: the source's
  uint32_t frames_per_second = 30;
  bool share_audio = true;
};

struct SharePicker {
  std::optional<GoLiveDialog> dialog;
  std::shared_ptr<void> listing;  // the thread that lists for the dialog ends when this goes
};

void show_go_live_dialog(App&, GoLiveDialog);
void list_sources_again(App&);  // windows may have opened meanwhile; the selection stays
void close_go_live_dialog(App&);
GoLiveDialog* go_live_dialog(App&);  // null: closed

std::optional<toolkit::Texture> thumbnail(const GoLiveDialog&, const std::string& source_id);

// The sources in the open tab. Only these can be shared: nobody sees what is selected in another tab.
std::vector<voice::ShareSource> shown_sources(const GoLiveDialog&);
std::optional<ShareChoice> share_choice(const GoLiveDialog&);  // for start_streaming; none: nothing is selected

}
