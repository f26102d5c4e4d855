-- Running clients get a release's table rows at once, but its files and scripts only at the next start. Until then they
-- skip rows that they could not show, such as a song without steps or a missing place.

require 'Lua.badges.tasks'

NewRows = {}

local kCharts = { 'Classic/%d-1.bytes', 'Vos/%d-1.txt', 'Taigu/%d-1.txt', 'Bubble/%d-1.txt' }  -- by mode

local function isHere(path) return Common.ResourceLoader.Exists(path) end

-- By table: true if the game has the files that a row needs.
local kIsWhole = {
  dancesong = function(song)
    local modes = {}
    for mode in song.model:gmatch '%d+' do
      local chart = kCharts[tonumber(mode)]
      if chart and isHere('music/' .. chart:format(song.id)) then table.insert(modes, mode) end
    end
    song.model = table.concat(modes, '#')
    return #modes > 0
  end,
  ksong = function(song) return isHere('Optional/SingSongs/' .. song.id .. '.mp3') end,
  scene = function(place)
    return isHere(place.model .. '.scene') and (place.thumbnail == '' or isHere('UI/LD/ScenePreview/' .. place.thumbnail .. '.png'))
  end,
  badge = function(badge) return BadgeTasks[badge.badgeid] and isHere('UI/LD/Badge/' .. badge.pic .. '.png') end,
  guildbadge = function(badge) return isHere('UI/LD/GuildIconPreview/' .. badge.model .. '.png') end,
  loadingbg = function(picture) return isHere('UI/LD/LoadingTexture/' .. picture.icon) end,
}

function NewRows.Drop()
  for name, isWhole in pairs(kIsWhole) do
    local rows, whole, all = DataManager.Instance._serverDataLoaders[name][1], {}, 0
    for _, row in pairs(rows:GetUnits()) do
      all = all + 1
      if isWhole(row) then table.insert(whole, row) end
    end
    if #whole < all then rows:LoadList(whole) end
  end
end
