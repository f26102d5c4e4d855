-- The cues over the tutorial films. Times are seconds of the music, and fit the recordings in content/tutorials: the
-- program that makes those prints when and where each note is hit. A point is x_y in a screen of 960 x 640, from the
-- lower left corner; a third number is its anchor, the same as that of the control there.
Config = Config or {}

local TOP, MIDDLE, LOWER_LEFT, BOTTOM, LOWER_RIGHT = 1, 4, 6, 7, 8
local WAVE, POINT, CHEER = 0, 1, 2 -- the teacher's poses
local TAP, TAP_FROM_LEFT, HOLD = 0, 1, 4 -- the finger's gestures
local COUNT_DOWN = 4 -- seconds by which the cues' clock is ahead of the music, in all modes but the classic one
local REACH = 0.3 -- seconds that a finger appears before its note

local rows = { texts = { 'ext' } }
local mode

local function at(x, y, anchor) return ('%d_%d_%d'):format(x, y, anchor) end
local function fromMiddle(x, y) return at(480 + x, 320 + y, MIDDLE) end
local function add(kind, time, seconds, trace, row)
  row.mode, row.uiname, row.movetrace, row.size, row.speed = mode, kind, trace, '960_640', 1
  row.time, row.timelen, row.movetime = time + (mode == 'dance' and 0 or COUNT_DOWN), seconds, seconds
  rows[#rows + 1] = row
end
local function talk(time, seconds, text, pose)
  add('talk', time, seconds, at(600, 500, TOP), { ext = text, type = pose or POINT, close = 1 })
end
local function ring(time, seconds, point) add('ring', time, seconds, point, {}) end
local function finger(time, seconds, trace, type) add('finger', time - REACH, seconds, trace, { type = type }) end
local function tap(time, point, type) finger(time, 2 * REACH, point, type or TAP) end
local function farewell(time)
  talk(time, 5, 'lesson_film_combo', CHEER)
  talk(time + 7, 5, 'lesson_film_ranking')
  talk(time + 14, 7, 'lesson_film_yours', WAVE)
end

mode = 'dance'
local left, up, right = at(70, 66, LOWER_LEFT), at(128, 166, LOWER_LEFT), at(186, 66, LOWER_LEFT)
local beat, mark = at(852, 108, LOWER_RIGHT), fromMiddle(88, -194)
local function walk(time, pads) -- moves the finger over `pads`, a sixth of a second for each
  finger(time, 0, pads[1] .. '_' .. REACH .. '|' .. table.concat(pads, '_0.167|') .. '_0.4', TAP)
end
talk(2, 3.5, 'lesson_film_hello', WAVE)
talk(6, 5, 'lesson_film_pads')
walk(7.72, { left, right, right, up })
tap(10.05, beat, TAP_FROM_LEFT)
talk(11.5, 6, 'lesson_film_clap')
walk(13.05, { left, right, right, up })
walk(18.39, { right, up, right, right })
for _, time in ipairs { 15.39, 20.72 } do
  ring(time - 1.4, 1.7, mark)
  ring(time - 1.4, 1.7, beat)
  tap(time, beat, TAP_FROM_LEFT)
end
talk(22, 5, 'lesson_film_rows')
farewell(29)

mode = 'music'
local keys = { at(129, 84, BOTTOM), at(363, 84, BOTTOM), at(597, 84, BOTTOM), at(831, 84, BOTTOM) }
talk(0.2, 3.3, 'lesson_film_falling', WAVE)
ring(1.2, 1.8, keys[2])
tap(2.72, keys[2])
tap(3.39, keys[4], TAP_FROM_LEFT)
talk(3.7, 5, 'lesson_film_hold')
finger(4.05, 1.7, keys[2], HOLD)
tap(5.39, keys[1])
tap(6.05, keys[1])
tap(6.72, keys[2])
tap(8.05, keys[1])
farewell(12)

mode = 'taigu'
local leftDrum, rightDrum = at(124, 82, LOWER_LEFT), at(836, 82, LOWER_RIGHT)
talk(0.2, 4.5, 'lesson_film_drum', WAVE)
ring(0.5, 4, fromMiddle(280, -106))
talk(5, 6, 'lesson_film_colours')
ring(5, 3, leftDrum)
ring(5, 3, rightDrum)
for _, time in ipairs { 3.39, 6.05, 6.72, 8.72, 11.39, 12.05 } do tap(time, leftDrum) end
for _, time in ipairs { 2.72, 4.05, 5.39, 8.05, 10.72 } do tap(time, rightDrum, TAP_FROM_LEFT) end
farewell(13)

mode = 'paopao'
talk(0.2, 2.4, 'lesson_film_bubbles', WAVE)
ring(1.7, 1.1, fromMiddle(120, -32))
tap(2.72, fromMiddle(120, -32))
tap(3.39, fromMiddle(182, 139))
talk(3.9, 4, 'lesson_film_hold')
finger(4.05, 1.9, fromMiddle(300, -15), HOLD)
tap(8.05, fromMiddle(382, -134), TAP_FROM_LEFT)
tap(8.72, fromMiddle(214, -229))
tap(10.72, fromMiddle(131, 2))
tap(11.39, fromMiddle(-98, 47))
farewell(13)

mode = 'result'
talk(0.2, 4, 'lesson_film_result', CHEER)

Config['Qm.DanceMovie'] = rows
