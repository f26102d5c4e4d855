-- What plays where nobody dances. The songs of the matches are fetched when they are needed, so they are not among it.

function SoundController:SetBgList()
  self.mBgMusics = { 101, 102 }
  self.mBgNames = { 'Lanterns at Six', 'Try It On' }
end
