#include "calls/golive/share_sources.h"

#include <algorithm>

#include "app/mailbox.h"
#include "base/log.h"

namespace golive {
namespace {

using Sources = Result<std::vector<voice::ShareSource>>;

// None: the user has cancelled the desktop's picker.
std::optional<Sources> list_sources() {
  const auto engine = voice::engine();
  if (!engine) return Sources(std::unexpect, engine.error());
  if (!voice::desktop_picks_source()) return (*engine)->share_sources();
  const auto picked = (*engine)->pick_source();
  if (!picked) return Sources(std::unexpect, picked.error());
  return picked->transform([](const voice::ShareSource& source) { return Sources(std::vector{source}); });
}

void sources_listed(App& app, const Sources& sources) {
  GoLiveDialog& dialog = *go_live_dialog(app);
  dialog.sources = sources;
  if (!sources) return log::warn(LOG, "go live: no sources: {}", sources.error().text);
  log::info(LOG, "go live: sources listed ({})", sources->size());
  if (sources->empty() || dialog.selected) return;
  const auto display = std::ranges::find(*sources, false, &voice::ShareSource::is_window);
  const voice::ShareSource& first = display == sources->end() ? sources->front() : *display;
  dialog.selected = first.id;
  if (first.is_window) dialog.tab = SourceTab::Applications;
}

void share_sources_thread(const std::weak_ptr<void>& wanted, const app::Mailbox& post) {
  constexpr uint32_t THUMBNAIL_WIDTH = 320;
  const std::optional<Sources> sources = list_sources();
  post([=](App& app) {
    if (wanted.expired() || !go_live_dialog(app)) return;
    sources ? sources_listed(app, *sources) : close_go_live_dialog(app);
  });
  if (!sources || !*sources) return;
  for (const voice::ShareSource& source : **sources) {
    if (wanted.expired()) return;
    post([wanted, id = source.id, picture = voice::loaded_engine()->thumbnail(source.id, THUMBNAIL_WIDTH)](App& app) {
      if (!wanted.expired() && go_live_dialog(app))
        upload_frame_texture(app.ctx(), go_live_dialog(app)->thumbnails[id], "share-thumb", picture);
    });
  }
}

void list_in_thread(App& app) {
  const std::weak_ptr wanted = app.state<SharePicker>().listing = std::make_shared<bool>();
  app::run_in_thread(app, "talverno-share", [wanted](const app::Mailbox& post) { share_sources_thread(wanted, post); });
}

}

void show_go_live_dialog(App& app, GoLiveDialog dialog) {
  app.state<SharePicker>().dialog = std::move(dialog);
  list_in_thread(app);
}

void list_sources_again(App& app) {
  if (go_live_dialog(app) && !voice::desktop_picks_source()) list_in_thread(app);
}

void close_go_live_dialog(App& app) {
  app.state<SharePicker>() = {};
}

GoLiveDialog* go_live_dialog(App& app) {
  auto& dialog = app.state<SharePicker>().dialog;
  return dialog ? &*dialog : nullptr;
}

std::optional<toolkit::Texture> thumbnail(const GoLiveDialog& dialog, const std::string& source_id) {
  const auto found = dialog.thumbnails.find(source_id);
  return found == dialog.thumbnails.end() ? std::nullopt : texture_in(found->second);
}

std::vector<voice::ShareSource> shown_sources(const GoLiveDialog& dialog) {
  if (!dialog.sources || !*dialog.sources) return {};
  std::vector<voice::ShareSource> shown = **dialog.sources;
  if (!voice::desktop_picks_source())
    std::erase_if(shown, [is_window = dialog.tab == SourceTab::Applications](const voice::ShareSource& source) {
      return source.is_window != is_window;
    });
  return shown;
}

std::optional<ShareChoice> share_choice(const GoLiveDialog& dialog) {
  for (voice::ShareSource& source : shown_sources(dialog))
    if (source.id == dialog.selected)
      return ShareChoice{std::move(source), dialog.height, dialog.frames_per_second, dialog.share_audio};
  return {};
}

}
