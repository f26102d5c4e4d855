-- Notices about the player's items: which have expired, and what replaced an item that the player already owns for
-- ever. They come from the news (server/player/news.hpp), and are shown once.

TownNews = {}

local kFresh = 60  -- seconds
local kAfterTheAnswer = 2  -- seconds: "The reward is yours" comes right after such a notice
local kDiamonds, kGold = 700000, 700001
local amounts, news = {}, {}

-- Shows a tip, after the round if there is one.
local function say(words)
  Game.Instance:StartRoutine(function()
    repeat wait(kAfterTheAnswer) until not Room.IsGaming()
    TopUI.Instance:ShowTip(words, 0.5, nil)
  end)
end

local function isOurs(entry) return entry.type == Qm.MessageType.MessageType_System and entry.itemcode ~= 0 end

-- Shows all notices of the last minute, and of older ones only the latest, each once. At sign-in they arrive before the
-- player is known, and are shown once the player's record is there.
function TownNews.Tell()
  local player = RoleManager.Instance:UID()
  if player == 0 then return end
  local key, latest = 'TownNews' .. player, 0
  local last, now = Settings.GetInt(key, 0), Client.Instance:ServerTime()
  for _, entry in ipairs(news) do
    if isOurs(entry) then latest = math.max(latest, entry.id) end
  end
  for _, entry in ipairs(news) do
    local isDue = now - entry.sec < kFresh or entry.id == latest
    if isOurs(entry) and not entry.readflag and entry.id > last and isDue then
      if entry.itemcnt > 0 then amounts[entry.itemcode] = { count = entry.itemcnt, sec = entry.sec } end
      say(entry.content)
    end
  end
  Settings.SetInt(key, latest)
end

function DynamicActivityMgr:CheckMessageType(list)
  news = list
  TownNews.Tell()
  return body(DynamicActivityMgr, 'CheckMessageType')(self, list)
end

-- Returns what a reward has brought: the item, or money if the player owned the item for ever.
function TownNews.Brought(code, count)
  local amount = amounts[code]
  if not amount or Client.Instance:ServerTime() - amount.sec >= kFresh then return code, count end
  local inDiamonds = ShopDataManager.Instance:GetItemByItemId(code).CostType == CostType.Diamond
  return inDiamonds and kDiamonds or kGold, amount.count
end

-- Opens what a notice is about: the bag if it still has the item, else the shop.
function TownNews.Follow(entry)
  if not isOurs(entry) then return false end
  if BagDataManager.Instance:CheckHasItem(entry.itemcode) then
    Qm.UIManager.OpenWindow('BagWindow', {})
  else
    ShopDoor.OpenAt(entry.itemcode)
  end
  return true
end
