#include <fmt/format.h>

#include "discord/testing/captcha.h"
#include "discord/testing/routes.h"

// Stand-ins for the pages that the client shows in its window: the login page and both captcha providers' widgets.
namespace discord::testing {
namespace {

constexpr char LOGIN_PAGE[] = R"(<!doctype html><meta charset="utf-8">
<body style="margin:0;min-height:100vh;display:grid;place-items:center;background:#5865f2;color:#fff;font:16px sans-serif">
<form style="display:grid;gap:12px;width:300px"><h2>The test server's login page</h2>
<input name="login" placeholder="Name" autofocus><input name="password" type="password" placeholder="Password">
<button>Log In</button><output id="captcha"></output></form>
<script>
const solveCaptcha = () => new Promise(callback => {
  window.showCaptcha = () => hcaptcha.render('captcha', {callback});
  document.body.append(Object.assign(document.createElement('script'), {src: '/1/api.js?onload=showCaptcha'}));
});
document.forms[0].onsubmit = async event => {
  event.preventDefault();
  navigator.sendBeacon('/api/v9/science', '{}');
  const body = JSON.stringify(Object.fromEntries(new FormData(event.target)));
  const logIn = async headers => (await fetch('/api/v9/auth/login', {method: 'POST', body, headers})).json();
  let answer = await logIn({});
  if (answer.captcha_key) answer = await logIn({
    'X-Captcha-Key': await solveCaptcha(),
    'X-Captcha-Rqtoken': answer.captcha_rqtoken,
    'X-Captcha-Session-Id': answer.captcha_session_id,
  });
  document.querySelector('output').value = answer.message ?? '';
};
</script>)";

constexpr char WIDGET[] = R"(window.hcaptcha = window.turnstile = {{
  render(place, {{callback}}) {{
    const button = document.getElementById(place.replace('#', '')).appendChild(document.createElement('button'));
    button.textContent = 'I am human';
    button.style = 'width:300px;height:72px;font:18px sans-serif';
    button.onclick = () => callback('{}');
    button.focus();
  }},
  setData() {{}},
}};
window['{}']();)";

Answer login_page(Call&) {
  return {200, LOGIN_PAGE, "text/html"};
}

Answer robots(Call&) {
  return {200, "User-agent: *\n", "text/plain"};
}

Answer widget(Call& call) {
  return {200, fmt::format(WIDGET, CAPTCHA_SOLUTION, call.query("onload")), "text/javascript"};
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/login", login_page, true},
    {"GET", "/robots.txt", robots, true},
    {"GET", "/1/api.js", widget, true},
    {"GET", "/turnstile/v0/api.js", widget, true},
};
// clang-format on

}

extern const Subject WEB_PAGES{.routes = ROUTES};

}
