-- Glitter twinkles around clothes. It is sprinkled on one of them, moves on to another for gold, or is brushed off and gone.

require 'Lua.items.goods'

Glitter = {}

local kFirst, kFirstEffect = 29001, 501
local kinds = {
  { 'Star Glitter', 'glitter_star', 'Stars' }, { 'Heart Glitter', 'glitter_heart', 'Hearts' },
  { 'Petal Glitter', 'glitter_petal', 'Petals' }, { 'Song Glitter', 'glitter_song', 'Notes' },
}
for i, kind in ipairs(kinds) do
  local name, picture, what = table.unpack(kind)
  Goods.Add { ID = kFirst + i - 1, Type = Qm.BIGTYPE.BIGTYPE_EFFECT, Name = name, Avatar = picture, Quality = 3, order = 9,
              EffectItem = kFirstEffect + i - 1, Tip = what .. ' twinkle around the clothes\\nthat you sprinkle it on.', gold = 500 }
end

GlobalConfig.Add { GLITTER_MOVE = 200 }  -- gold

local function itemOf(code) return ItemDataManager.Instance:GetItem(code) end

function Glitter.Is(item) return item.Type == Qm.BIGTYPE.BIGTYPE_EFFECT end

function Glitter.Owned(bag)
  local found = {}
  for _, owned in ipairs(bag:GetAllBagItems()) do
    if Glitter.Is(itemOf(owned.ID)) then found[#found + 1] = owned end
  end
  return found
end

function Glitter.Suits(item) return item.Type == Qm.BIGTYPE.BIGTYPE_AVATAR and BagDataManager.Instance:CheckHasItem(item.ID) end

local function change(name, fields)
  AskServerOnce(name, fields, function(answer)
    if answer and Helper.CheckServerErrorCode(answer.res) then GameNetHandler.Instance:GetSelfUserInfoReq() end
  end)
end

local function entry(text, step) return MenuButton { _name = text, _callBack = step } end
local function open(finger, entries) Qm.UIManager.OpenWindow('PopupMenuWindow', { finger, entries }) end

local function offerToSprinkle(item, finger)
  AskServer('CS_PacketEffectInfoReq', {}, function(answer)
    local bag = Qm.UIManager.GetWindow 'BagWindow'
    if not answer or not bag or not bag:IsOpen() then return end
    if #answer.effectid == 0 then return Hint 'glitter_none' end
    local entries = {}
    for i, code in ipairs(answer.effectid) do
      entries[i] = entry(itemOf(code).Name, function()
        change('CS_PacketEffectFumoReq', { avatarid = item.ID, effectid = code })
      end)
    end
    open(finger, entries)
  end)
end

local function move(item, code, other)
  local cost = GlobalConfig.values.GLITTER_MOVE
  Box.Ask(itemOf(code).Name, Text('glitter_move_ask', itemOf(code).Name, other.Name, cost), function()
    change('CS_PacketEffectTransferReq', { orgavatarid = item.ID, effectid = code, desavatarid = other.ID })
  end)
end

-- Offers to move glitter to other worn clothes, or to remove it.
local function offerToMove(item, code, finger)
  local entries = {}
  for _, worn in ipairs(OwnThings.Worn()) do
    if worn ~= item.ID and not OwnThings.GlitterOn(worn) then
      entries[#entries + 1] = entry(Text('glitter_move', Wardrobe.Find(worn)[2]), function() move(item, code, itemOf(worn)) end)
    end
  end
  entries[#entries + 1] = entry(Text 'glitter_off', function()
    Box.Ask(itemOf(code).Name, Text('glitter_off_ask', itemOf(code).Name), function() change('CS_PacketEffectClearReq', { avatarid = item.ID }) end, nil, Text 'glitter_off')
  end)
  open(finger, entries)
end

-- Opens a menu beside the finger, which puts glitter on a piece of clothing, moves it or removes it.
function Glitter.Offer(item, finger)
  local code = OwnThings.GlitterOn(item.ID)
  if code then offerToMove(item, code, finger) else offerToSprinkle(item, finger) end
end
