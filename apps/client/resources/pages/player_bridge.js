// Runs in the page around a provider's player (web/player_page.cpp): reports full screen, and starts Spotify's player.
document.addEventListener('fullscreenchange', () => window.ipc.postMessage(document.fullscreenElement ? 'fs1' : 'fs0'));
{
  const SPOTIFY = 'https://open.spotify.com', frame = document.getElementById('f');
  let played = false;
  window.addEventListener('message', ({source, origin, data}) => {
    if (source !== frame.contentWindow || origin !== SPOTIFY || data?.type !== 'ready') return;
    source.postMessage({command: 'load_complete_ack'}, SPOTIFY);
    if (!played) source.postMessage({command: 'play'}, SPOTIFY);
    played = true;
  });
}
