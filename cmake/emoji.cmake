# The emoji tables, made from npm's emojibase-data.
set(emoji_data ${CMAKE_BINARY_DIR}/npm/node_modules/emojibase-data)
set(emoji_tables ${CMAKE_BINARY_DIR}/generated/emoji_tables.cpp)
add_custom_command(OUTPUT ${emoji_tables}
  COMMAND /usr/bin/python3 ${CMAKE_SOURCE_DIR}/tools/emoji_tables.py ${emoji_data} ${emoji_tables}
  DEPENDS ${CMAKE_SOURCE_DIR}/tools/emoji_tables.py
  COMMENT "Writing emoji tables"
  VERBATIM)
target_sources(client PRIVATE ${emoji_tables})
