-- Background music: the festival's two tunes, and the songs without their lead. The songs' files are named by the
-- last two digits of their numbers.

local kPlaylist = { 101, 21, 23, 25, 22, 102, 28, 27, 24, 26 }

function SoundController:SetBgList()
  local ids, names = {}, {}
  for i, track in ipairs(kPlaylist) do ids[i], names[i] = track, Text('playlist_' .. track) end
  self.mBgMusics, self.mBgNames = ids, names
end
