-- Looks: sets of worn items that a player saves to wear again. They are kept on the device, for each player.

Looks = {}

local kPlaces, kThingsShown, kTakenOff = 4, 5, 'off'

local function key(place) return ('LOOK_%d_%s'):format(RoleManager.Instance:UID(), place) end
local function keep(place, codes) Settings.SetText(key(place), table.concat(codes, ' ')) end

local function kept(place)
  local codes = {}
  for code in Settings.GetText(key(place), ''):gmatch '%d+' do codes[#codes + 1] = math.tointeger(code) end
  return codes
end

-- Wears these items, and takes all others off.
local function wear(codes)
  local wanted, isWhole = {}, true
  local function equip(code, inuse) AskServer('CS_PacketItemEquipReq', { itemcode = code, inuse = inuse }) end
  for _, code in ipairs(codes) do wanted[code] = true end
  for _, code in ipairs(OwnThings.Worn()) do
    if wanted[code] then wanted[code] = nil else equip(code, false) end
  end
  for _, code in ipairs(codes) do
    local isOwned = BagDataManager.Instance:CheckHasItem(code)
    if wanted[code] and isOwned then equip(code, true) end
    isWhole = isWhole and isOwned
  end
  if not isWhole then Hint 'looks_gone' end
end

-- Takes all worn items off, or puts those on again that it took off last.
function Looks.Change()
  local now, before = OwnThings.Worn(), kept(kTakenOff)
  if #now == 0 and #before == 0 then return Hint 'looks_nothing' end
  if #now > 0 then keep(kTakenOff, now) end
  wear(#now > 0 and {} or before)
end

LooksWindow = class(WindowScript)

function LooksWindow:OnInit()
  local function close() Qm.UIManager.CloseWindow('LooksWindow', true) end
  self:On('Board/Close', close)
  for place = 1, kPlaces do
    local row = 'Board/Look' .. place
    self:On(row .. '/Kept/Wear', function()
      wear(kept(place))
      close()
    end)
    self:On(row .. '/Kept/Forget', function()
      keep(place, {})
      self:Show(place)
    end)
    self:On(row .. '/Free/Keep', function()
      if #OwnThings.Worn() == 0 then return Hint 'looks_nothing' end
      keep(place, OwnThings.Worn())
      self:Show(place)
    end)
  end
end

function LooksWindow:OnOpen()
  for place = 1, kPlaces do self:Show(place) end
end

function LooksWindow:Show(place)
  local row, codes = 'Board/Look' .. place, kept(place)
  self.window:GetChild(row .. '/Free'):SetActive(#codes == 0)
  self.window:GetChild(row .. '/Kept'):SetActive(#codes > 0)
  for i = 1, kThingsShown do
    local cell = self.window:GetChild(row .. '/Kept/Thing' .. i)
    cell:SetActive(codes[i] ~= nil)
    if codes[i] then ItemCell.Show(cell, codes[i], 0) end
  end
end
