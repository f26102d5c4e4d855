-- The teacher of a lesson, who says the rows of the table DanceGuide.

local SMILES = { [9] = true, [14] = true, [19] = true, [24] = true } -- the last page of each mode's lesson
local WAVES = { [1] = true, [15] = true, [20] = true, [25] = true } -- the first page of each mode's lesson
local WAVE, POINT, CHEER = 1, 2, 3

function DanceGuideWindow:ShowGuide(index)
  local row = self._cfg[index]
  if not row then return Missing.Report('lesson page', tostring(index)) end
  local pose = SMILES[index] and CHEER or WAVES[index] and WAVE or POINT
  for i, picture in ipairs(self._sp) do picture:SetActive(i == pose) end
  self._talkprab:SetActive(true)
  self._content.text = row.ext
  self._content:SetAlpha(1)
  self._labeleffect:Restart()
  if tonumber(row.voice) then SoundController.Instance:PlaySoundEffect(tonumber(row.voice)) end
  self.isShowing = true
  self.endtime = row.time > 0 and Time.Game() + row.time or 0
end
