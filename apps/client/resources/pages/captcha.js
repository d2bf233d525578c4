// Replaces a page of the service with the captcha provider's widget. The provider then sees its site key used on the
// service's own origin, as it expects. Called by web/captcha_view.cpp.
({capability, origin, provider, script, sitekey, rqdata}) => {
  if (window !== top || location.origin !== origin) return;
  document.documentElement.style.background = '#2b2d31';
  const post = answer => window.ipc.postMessage(capability + answer);

  const renderHCaptcha = () => {
    const widget = hcaptcha.render('c', {sitekey, theme: 'dark', callback: post});
    if (rqdata) hcaptcha.setData(widget, {rqdata});
  };

  const renderTurnstile = () => {
    const MOST_RESETS = 3, PAUSE_MS = 3000;
    let resets = 0;
    const widget = turnstile.render('#c', {
      sitekey, theme: 'dark', size: 'normal', retry: 'never', callback: post,
      'error-callback': () => {
        if (resets++ < MOST_RESETS) setTimeout(() => turnstile.reset(widget), PAUSE_MS);
        return true;
      },
    });
  };

  const show = () => {
    document.documentElement.innerHTML = `<head><meta name="viewport" content="width=device-width"></head>
      <body style="margin:0;display:flex;align-items:center;justify-content:center;min-height:100vh">
      <div id="c"></div></body>`;
    window.__talvernoCaptcha = provider === 'turnstile' ? renderTurnstile : renderHCaptcha;
    document.head.append(Object.assign(document.createElement('script'), {src: script, onerror: () => post('!blocked')}));
  };

  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', show);
  else show();
}
