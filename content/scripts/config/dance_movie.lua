-- Prompts over the recorded lessons. A point is x_y of a screen of the given size; a third number anchors it.
Config = Config or {}

local size = '960_640'
local function talk(mode, time, text)
  return { mode = mode, time = time, timelen = 4, uiname = 'talk', movetrace = '480_150', type = 0, ext = text, size = size, speed = 1 }
end
local function finger(mode, time, from, to)
  return { mode = mode, time = time, timelen = 2, uiname = 'finger', movetrace = from .. ',' .. to, movetime = 1.2, size = size, speed = 1 }
end
local function ring(mode, time, at)
  return { mode = mode, time = time, timelen = 2, uiname = 'ring', movetrace = at, size = size, speed = 1 }
end

Config['Qm.DanceMovie'] = {
  texts = { 'ext' },
  talk('dance', 1, 'lesson_film_pads'),
  finger('dance', 5, '180_520', '300_520'),
  ring('dance', 8, '780_520'),
  talk('dance', 8, 'lesson_film_clap'),
  talk('music', 1, 'lesson_film_falling'),
  finger('music', 5, '240_420', '240_520'),
  talk('taigu', 1, 'lesson_film_drum'),
  ring('taigu', 5, '700_500'),
  talk('paopao', 1, 'lesson_film_bubbles'),
  finger('paopao', 5, '420_300', '560_360'),
  talk('result', 1, 'lesson_film_result'),
}
