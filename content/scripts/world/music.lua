-- What plays where nobody dances: the festival's two tunes, and the songs without their lead, which are fetched under
-- the last two digits of their numbers.

local kPlaylist = {
  { 101, 'Lanterns at Six' }, { 21, 'Paper Boats' }, { 23, 'Last Tram Home' }, { 25, 'Kites on the Roof' },
  { 22, 'Glass Harbour' }, { 102, 'Try It On' }, { 28, 'Crooked Parasol' }, { 27, 'Copper Sun' },
  { 24, 'Spice and Thunder' }, { 26, 'Nine Bells Running' },
}

function SoundController:SetBgList()
  local ids, names = {}, {}
  for i, track in ipairs(kPlaylist) do ids[i], names[i] = track[1], track[2] end
  self.mBgMusics, self.mBgNames = ids, names
end
