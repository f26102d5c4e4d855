-- Texts for a game that cannot start. This file is also built into the program, which reads it without Lua
-- (client/app/start_texts.cpp): a text on each line, in single quotes, with no escapes.
Texts.Add('en', {
  start_title = 'The game cannot start',
  start_broken = 'Some of its files are damaged. It can repair itself the next time you open it.',
  start_no_room = 'It cannot write its files here. Please make some room on this device and open it again.',
  start_stops = 'The game has stopped several times in a row. Shall it repair itself?',
  start_repair = 'Quit and repair',
  start_quit = 'Quit',
  start_no = 'No',
})
