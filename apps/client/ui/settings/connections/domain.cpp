/*
 * Links a web domain through a dialog of two steps, which share one DomainDialog in the app's
 * state. The first step asks for the domain, the second shows the proof to publish, and an empty
 * proof means the first. Confirming either step goes through submit to the same request, and
 * take_answer then stores the proof, closes the dialog or shows an error. The dialog is drawn from
 * that state on each pass, so changing the state is all it takes to move between steps.
 */
#include "ui/settings/connections/domain.h"

#include "app/account/account_request.h"
#include "app/forms.h"
#include "app/pages.h"
#include "base/text/characters.h"
#include "discord/api/fingerprint.h"
#include "discord/routes/account.h"
#include "discord/routes/connections.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/text_fields.h"

namespace ui::settings::connections {
namespace {

struct DomainDialog {
  bool is_open = false;
  std::string domain, error;
  std::string proof;  // empty: the first step, which asks for the domain
  bool by_file = false;
  // Lent to the modal by pointer, and read to lock the field while a request is being sent.
  Opening opening{};
};

// Shared by the field and by refuse, which has to find the field again to focus it.
Id field_id() {
  return Id::of("conn_domain");
}

// Trims first, so that a slash before trailing spaces is found: " Example.ORG/" becomes
// "Example.ORG/", then "Example.ORG", then "example.org".
std::string normalised(std::string_view domain) {
  domain = text::trim(domain);
  while (domain.ends_with('/')) domain.remove_suffix(1);
  return text::lower(domain);
}

// Only the first step has a field to focus; the second just shows the error above the proof.
void refuse(App& app, DomainDialog& dialog, std::string_view why) {
  dialog.error = why;
  if (dialog.proof.empty()) app.ctx().request_focus(field_id());
}

// The answer carries the service's own status and body, so a refusal can arrive as a successful
// answer. Dividing by 100 accepts the whole 2xx range: 204 / 100 is 2, 400 / 100 is 4.
void take_answer(App& app, DomainDialog* dialog, const ApiResult<json::Value>& answer) {
  const bool is_linked = answer && (*answer)["status"].integer().value_or(0) / 100 == 2;
  // Comes before the check for a missing dialog, since the list must show the new link even if the
  // dialog is gone.
  if (is_linked) app::reload(app, routes::connections());
  if (!dialog) return;
  if (is_linked) return void(*dialog = {});
  if (!answer) return refuse(app, *dialog, answer.error().text);

  const json::Value& body = (*answer)["body"];
  // A proof counts as progress only in the first step. In the second, an answer that isn't a
  // success falls through to the error, even if it repeats the proof.
  if (dialog->proof.empty() && !body["proof"].text().empty()) return void(dialog->proof = body["proof"].text());
  // The message about the domain itself is preferred; the general error text stands in when there
  // is none.
  const auto details = body["errors"]["domain"]["_errors"].items();
  const std::string detail(details.empty() ? "" : details[0]["message"].text());
  refuse(app, *dialog, detail.empty() ? discord::http::api_error_text(body) : detail);
}

// Both steps of the dialog send the same request.
void submit(App& app, DomainDialog& dialog) {
  const std::string domain = normalised(dialog.domain);
  if (domain.empty()) return refuse(app, dialog, i18n::translate("This field is required."));
  dialog.error.clear();
  app::request_raw(app, routes::verify_domain(domain), app::for_form<DomainDialog>(app, take_answer));
}

void draw_domain_field(Ui& ui, DomainDialog& dialog) {
  const TextField field{.text = dialog.domain,
                        .id = field_id(),
                        .label = "Domain",
                        .hint = std::string_view("example.com"),
                        .error = dialog.error,
                        .enabled = !dialog.opening.is_sending(),
                        .takes_focus = true};
  // The modal doesn't confirm on Enter during this step, so the field passes it on.
  if (text_field(ui, field).submitted) modal::confirm(ui);
}

void draw_error_box(Ui& ui, const std::string& error) {
  const auto& colours = palette::current();
  const Frame box{.inner = Margin::xy(12, 10),
                  .corners = CornerRadii::same(8),
                  .fill = colours.danger.scaled(0.1f),
                  .line = {1, colours.danger}};
  box.show(ui, [&](Ui& ui) {
    ui.set_min_width(ui.available_width());
    error_line(ui, error);
  });
  ui.space(8);
}

void draw_proof(Ui& ui, DomainDialog& dialog) {
  // The field isn't drawn in this step, so the text is still the domain the proof was asked for.
  const std::string domain = normalised(dialog.domain);
  ui.spacing().y = 4;
  if (!dialog.error.empty()) draw_error_box(ui, dialog.error);
  if (dialog.by_file) {
    description(ui, "Create a new file on your website:");
    ui.space(8);
    copy_field(ui, "Name", "https://" + domain + "/.well-known/discord");
  } else {
    description(ui, "1.  Sign in to your domain name provider");
    description(ui, "2.  Create a new DNS record:");
    ui.space(8);
    copy_field(ui, "Name", "_discord." + domain);
    copy_field(ui, "Type", "TXT");
  }
  copy_field(ui, "Content", dialog.proof);
  if (!dialog.by_file) note_box(ui, "It may take a few minutes for the DNS record to propagate.");
  if (inline_link(ui, dialog.by_file ? "Verify using DNS" : "Verify using HTTPS", fonts::medium(14),
                  palette::current().text_link)
          .clicked()) {
    dialog.by_file = !dialog.by_file;
    // An error about one method would mislead beside the instructions for the other.
    dialog.error.clear();
  }
}

}

void open_domain_dialog(App& app) {
  // Replaces the whole state, so no domain, proof or error is left from an earlier opening.
  app.state<DomainDialog>() = {.is_open = true};
}

void draw_domain_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<DomainDialog>();
  if (!dialog.is_open) return;
  // Read once, so the button's label, the subtitle and the drawn step agree within one pass.
  const bool has_proof = !dialog.proof.empty();
  const modal::Dialog frame{.id = "conn_domain_modal",
                            .title = "Connect your Domain",
                            .confirm = has_proof ? "Verify" : "Next",
                            .opening = &dialog.opening,
                            .subtitle =
                                has_proof ? "" : "Verify ownership of your domain and show it off on your profile!",
                            .enter_confirms = has_proof,
                            .dim = 140};
  const auto answer =
      modal::show(ctx, frame, [&](Ui& ui) { (has_proof ? draw_proof : draw_domain_field)(ui, dialog); });
  if (answer == modal::Confirmed) submit(app, dialog);
  if (answer == modal::Dismissed) dialog = {};
}

}
