#include "ui/server_events/event_wizard.h"

#include <algorithm>
#include <optional>

#include "app/creations.h"
#include "app/forms.h"
#include "app/navigation.h"
#include "app/pages.h"
#include "app/toasts.h"
#include "app/wishes/settings.h"
#include "base/json/reader.h"
#include "discord/routes/scheduled_events.h"
#include "store/guilds.h"
#include "store/scheduled_events.h"
#include "text/format/local_time.h"
#include "ui/server_events/event_list.h"
#include "ui/server_events/wizard_steps.h"
#include "ui/widgets/popout.h"

namespace ui::server_events {
namespace {

struct EventsPopup {
  std::optional<Snowflake> guild;        // none: closed
  std::optional<Snowflake> opened_over;  // a server's menu on the rail also opens it over another server
  std::optional<EventForm> form;         // none: it shows the list
  Opening opening{};
  auto kept() { return std::tie(form); }
};

void open(App& app, Snowflake guild, std::optional<EventForm> form) {
  const app::About about{.place = guild, .form = form.has_value()};
  app::open_form(app, about, EventsPopup{guild, app::place(app).guild, std::move(form)});
  app::reload(app, routes::scheduled_events(guild));
}

// Drops the form, which has no text worth keeping.
void show_list(EventsPopup& popup) {
  popup = {.guild = popup.guild, .opened_over = popup.opened_over};
}

void created(App& app, Snowflake guild, EventsPopup* popup, const ApiResult<json::Value>& answer) {
  if (!answer && popup) return void(popup->form->error = answer.error().text);
  if (app::failed(app, answer, "Couldn't create the event: {e}")) return;
  if (popup) show_list(*popup);
  app::toast(app, "Event created.");
  app::forget(app, routes::scheduled_events(guild));
}

app::ListCreated events_in(Snowflake guild) {
  return [=](App& app) {
    std::vector<app::Created> events;
    for (const auto& [id, name] : store::upcoming_events(app.store(), guild)) events.push_back({id, name});
    return events;
  };
}

void create(App& app) {
  auto& popup = app.state<EventsPopup>();
  if (!popup.form) return;
  const ScheduledEvent event = planned_event(*popup.form);
  const auto answered = [guild = *popup.guild](App& app, EventsPopup* popup, const ApiResult<json::Value>& answer) {
    created(app, guild, popup, answer);
  };
  app::create(app, routes::create_scheduled_event(*popup.guild, event), event.name, events_in(*popup.guild),
              app::for_form<EventsPopup>(app, answered));
}

void draw_body(App& app, Ui& ui, EventsPopup& popup) {
  const Snowflake guild = *popup.guild;
  ui.spacing() = {};
  if (popup.form) {
    const WizardAnswer answer = draw_wizard(app, ui, guild, *popup.form, popup.opening.is_sending());
    if (answer == WizardAnswer::Create) app.later(create);
    if (answer == WizardAnswer::Cancelled) {
      show_list(popup);
      popout::close(ui);
    }
    return;
  }
  const ListAnswer answer = draw_event_list(app, ui, guild);
  if (answer == ListAnswer::CreateEvent) app.later([=](App& app) { open_wizard(app, guild); });
  if (answer == ListAnswer::OpenRoles) app.later(wishes::OpenServerSettings{guild, "ROLES"});
  if (answer == ListAnswer::OpenRoles || answer == ListAnswer::Closed) popout::close(ui);
}

void reload_list(App& app, const json::Reader& event) {
  app::reload(app, routes::scheduled_events(event.get<Snowflake>("guild_id")));
}

}

void open_wizard(App& app, Snowflake guild) {
  if (!can_create_events(app.store(), guild)) return open_list(app, guild);
  open(app, guild, new_event_form(event_channel_choices(app.store(), guild), format::now_ms()));
}

void open_list(App& app, Snowflake guild) {
  open(app, guild, {});
}

void draw(App& app, Context& ctx) {
  constexpr float TO_WINDOW_EDGE = 16;
  auto& popup = app.state<EventsPopup>();
  if (!popup.guild) return;
  const auto view = app::place(app).guild;
  const bool is_elsewhere = view != popup.guild && view != popup.opened_over;
  if (is_elsewhere && popup.form) return;  // the half-filled form waits until the user is back
  if (is_elsewhere || !store::guild(app.store(), *popup.guild)) return app::put_form_away<EventsPopup>(app);
  const popout::Popout look{.id = "events_popup",
                            .side = popout::Side::Centre,
                            .width =
                                std::min(popup.form ? 500.f : 600.f, ctx.screen_rect().width() - 2 * TO_WINDOW_EDGE),
                            .frame = frames::dialog(),
                            .dim = 170,
                            .closes_outside = !popup.form};
  if (popout::show(ctx, look, [&](Ui& ui) { draw_body(app, ui, popup); })) return;
  app::put_form_away<EventsPopup>(app);
}

void event_changed(App& app, json::Reader& event) {
  reload_list(app, event);
  store::apply_scheduled_event(app.store(), event, AsOf::now());
}

void event_deleted(App& app, json::Reader& event) {
  reload_list(app, event);
  store::remove_scheduled_event(app.store(), event, AsOf::now());
}

}
