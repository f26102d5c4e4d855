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
  talk('dance', 1, 'Tap the pads in the order of the arrows.'),
  finger('dance', 5, '180_520', '300_520'),
  ring('dance', 8, '780_520'),
  talk('dance', 8, 'And clap when the ball reaches the jingle!'),
  talk('music', 1, 'Notes fall on their line. Touch it as they land.'),
  finger('music', 5, '240_420', '240_520'),
  talk('taigu', 1, 'Red is the skin of the drum, blue is its rim.'),
  ring('taigu', 5, '700_500'),
  talk('paopao', 1, 'Pop each bubble as its ring closes.'),
  finger('paopao', 5, '420_300', '560_360'),
  talk('result', 1, 'That was your first round. Look at you!'),
}
