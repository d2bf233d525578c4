# Logos of the platforms whose accounts people can connect.
foreach(mark battledotnet bluesky bungie crunchyroll dota2 ebay epicgames facebook github instagram leagueoflegends letterboxd
    mastodon paypal playstation reddit riotgames roblox spotify steam tiktok twitch x youtube)
  carry(mark_${mark} ${CMAKE_BINARY_DIR}/npm/node_modules/simple-icons/icons/${mark}.svg "npm's simple-icons")
endforeach()
