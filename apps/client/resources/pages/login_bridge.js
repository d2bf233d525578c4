// Runs in the service's login page before the page's own scripts. It gives the client the token that the user gets by
// signing in there. No failure in this script may disturb the page. Called by web/login_view.cpp.
({capability, origin, gatewayDomain, qrGateway, texts}) => {
  if (window !== top || location.origin !== origin) return;
  const quietly = work => { try { return work(); } catch {} };
  const {postMessage} = window.ipc;
  const started = performance.now();
  const elapsed = () => `${Math.round(performance.now() - started)} ms`;

  // Messages to the client. No logged line contains a token, only its tag, a short hash.
  const LONGEST_LINE = 300;
  const log = line => postMessage('diag:' + capability + line.slice(0, LONGEST_LINE));
  const note = line => postMessage('note:' + capability + line.slice(0, LONGEST_LINE));
  const reportEnvironment = more => postMessage('env:' + capability + JSON.stringify(
    {languages: navigator.languages, zone: Intl.DateTimeFormat().resolvedOptions().timeZone ?? null, ...more}));

  const SHORTEST_TOKEN = 16, LONGEST_TOKEN = 2048, tags = new Set();
  const noteTag = async (token, where) => {
    if (typeof token !== 'string' || token.length < SHORTEST_TOKEN) return;
    const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(token));
    const tag = [...new Uint8Array(digest, 0, 4)].map(byte => byte.toString(16).padStart(2, '0')).join('');
    if (!tags.has(tag)) log(`page used login ${tag} (${where}, ${elapsed()})`);
    tags.add(tag);
  };

  let isDelivered = false, isSuspended = false;
  const offer = (token, way, where = way) => {
    noteTag(token, where).catch(() => {});
    if (isDelivered || isSuspended || typeof token !== 'string') return;
    if (token.length < SHORTEST_TOKEN || token.length > LONGEST_TOKEN || /\s/.test(token)) return;
    isDelivered = true;
    log(`signed in (${way}, ${elapsed()})`);
    postMessage(capability + token);
  };

  // The path of a request to the service's origin; empty for others.
  const pathOf = address => quietly(() => {
    const url = new URL(address, location.href);
    return url.origin === origin ? url.pathname : '';
  }) ?? '';
  const isApi = path => /^\/api\/v\d+\//.test(path);
  const isLogin = path => /^\/api\/v\d+\/(auth\/|users\/@me\/remote-auth\/login)/.test(path);
  const isTracking = path => /^\/(api\/v\d+\/(science|metrics)|error-reporting-proxy)(\/|$)/.test(path);
  const withoutIds = path => path.replace(/\/\d{7,}/g, '/:id');

  const MOST_TRACED = 25;
  let traced = 0;
  const trace = (method, path) => {
    if (!isDelivered || !isApi(path) || traced++ >= MOST_TRACED) return false;
    log(`page request after sign-in: ${String(method || 'GET').toUpperCase()} ${withoutIds(path)} (${elapsed()})`);
    return true;
  };

  const inspectLoginAnswer = (status, answer) => {
    if (typeof answer.token === 'string') {
      const actions = [answer.required_actions ?? []].flat().filter(name => /^[A-Z_]{1,48}$/.test(name));
      if (actions.length) log(`Discord's login answer lists required actions: ${actions.join(', ')}`);
      const locale = answer.user_settings?.locale;
      if (!isDelivered && typeof locale === 'string') reportEnvironment({locale});
      offer(answer.token, 'login answer');
    } else if (typeof answer.suspended_user_token === 'string') {
      isSuspended = true;  // this token only gives access to the pages for an appeal
      note(texts.suspended);
    } else if (answer.mfa === true) {
      log('Discord asked for a 2FA code');
    } else if (answer.captcha_key) {
      log('Discord asked for a captcha');
    } else if (status >= 400) {
      log(`Discord answered ${status} ${answer.message ?? ''}`);
    }
  };

  // Replaces a function. `replacement` gets a function that makes the original call, and then the call's arguments.
  const wrap = (owner, name, replacement) => {
    const original = owner[name];
    owner[name] = function (...given) { return replacement.call(this, () => original.apply(this, given), ...given); };
  };

  const watchRequestObjects = () => {
    const requests = new WeakMap(), {prototype} = XMLHttpRequest;
    wrap(prototype, 'open', function (go, method, address) {
      requests.set(this, {method, path: pathOf(address)});
      return go();
    });
    wrap(prototype, 'setRequestHeader', function (go, name, value) {
      quietly(() => /^authorization$/i.test(name) && isApi(requests.get(this).path) && offer(value, 'page request'));
      return go();
    });
    wrap(prototype, 'send', function (go) {
      const {method, path = ''} = requests.get(this) ?? {};
      if (isTracking(path)) return void setTimeout(() => {
        Object.defineProperty(this, 'readyState', {value: XMLHttpRequest.DONE, configurable: true});
        for (const name of ['readystatechange', 'error', 'loadend']) this.dispatchEvent(new ProgressEvent(name));
      });
      if (trace(method, path)) this.addEventListener('loadend', () => {
        if (this.status >= 400) log(`Discord answered ${this.status} to the page's ${withoutIds(path)}`);
      });
      if (isLogin(path)) this.addEventListener('load', () => quietly(() =>
        inspectLoginAnswer(this.status, this.responseType === 'json' ? this.response : JSON.parse(this.responseText))));
      return go();
    });
  };

  const watchFetches = () => wrap(window, 'fetch', (go, resource, options) => {
    const path = pathOf(resource?.url ?? resource);
    if (isTracking(path)) return Promise.reject(new TypeError('Failed to fetch'));
    if (isApi(path)) quietly(() => {
      offer(new Headers(options?.headers ?? resource.headers).get('authorization'), 'page request');
      trace(options?.method ?? resource.method, path);
    });
    const answered = go();
    if (isLogin(path))
      answered.then(async answer => inspectLoginAnswer(answer.status, await answer.clone().json())).catch(() => {});
    return answered;
  });

  const refuseBeacons = () => wrap(navigator, 'sendBeacon', (go, address) => !isTracking(pathOf(address)) && go());

  // Keeps the page from opening a gateway session of its own, which could make the service replace the token that the
  // client has. After a login by QR code, the token first appears in the page's IDENTIFY.
  const holdBackGateway = () => {
    const IDENTIFY = 2, RESUME = 6, MOST_LOGGED = 6;
    let held = 0;
    wrap(WebSocket.prototype, 'send', function (go, data) {
      const host = quietly(() => new URL(this.url).hostname) ?? '';
      if (!host.endsWith('.' + gatewayDomain) || host === qrGateway) return go();
      const {op = '?', d} = quietly(() => JSON.parse(data)) ?? {};
      if (op === IDENTIFY || op === RESUME) offer(d?.token, 'gateway', `gateway op ${op}`);
      if (held++ < MOST_LOGGED) log(`kept the page from connecting to Discord: held back op ${op} (${elapsed()})`);
    });
  };

  // In an embedded engine, passkey autofill claims to work but fails, so the page is told that it isn't available.
  const hidePasskeyAutofill = () => {
    if (!window.PublicKeyCredential) return document.addEventListener('DOMContentLoaded', () => note(texts.noPasskeys));
    PublicKeyCredential.isConditionalMediationAvailable = async () => false;
    if (PublicKeyCredential.getClientCapabilities)
      wrap(PublicKeyCredential, 'getClientCapabilities', async go => ({...await go(), conditionalGet: false}));
    wrap(navigator.credentials, 'get', async (go, options) => {
      if (!options?.publicKey) return go();
      if (options.mediation === 'conditional') throw new DOMException("Passkey autofill isn't available.", 'NotAllowedError');
      log('passkey: waiting for the system');
      try {
        const credential = await go();
        log(credential ? 'passkey accepted' : 'passkey: the system returned no passkey');
        return credential;
      } catch (error) {
        const wasDismissed = error.name === 'NotAllowedError' || error.name === 'AbortError';
        (wasDismissed ? log : note)(texts.passkeyFailed.replace('{e}', () => `${error.name} ${error.message}`));
        throw error;
      }
    });
  };

  const introducePage = () => {
    reportEnvironment();
    log(`page loaded: ${location.pathname}`);
    const browsers = navigator.userAgent.match(/(Chrome|Edg|Firefox|Version)\/\d+/g) ?? [];
    const hints = navigator.userAgentData?.brands.map(({brand, version}) => `${brand} ${version}`).join(', ');
    log(`page identity: ${browsers.join(' ')}; client hints: ${hints || 'none'}`);
  };

  [introducePage, watchRequestObjects, watchFetches, refuseBeacons, holdBackGateway, hidePasskeyAutofill].forEach(quietly);
}
