-- Fireworks in a social room: a match from the bag, or bought on the spot, sends rockets up over the player. The
-- server sends CS_PacketFireReq to everybody there: if `matchid` is 0, `pos` is an error code.

Fireworks = {}

local values = GlobalConfig.values
local kVolley, kVolleySeconds, kShowSeconds, kCheers = 510, 2, 4, 2014
local kOverhead = 1.35
local kGold, kDiamonds = 31, 32

local match = AwaitedAnswer('CS_PacketFireReq', function(answer)
  if answer.matchid then return end  -- the listener below handles an answer that was not lost
  if Helper.CheckServerErrorCode(answer.res) then Hint 'went_through' end
end)

function Fireworks.Is(item) return item.ID == values.MATCH_ITEMCODE1 or item.ID == values.MATCH_ITEMCODE2 end

local function light(item, price)
  local room = Room.CurrentRoom()
  if not room or not RoomKinds.IsSocial(room) then return Hint 'fire_where' end
  local bag = Qm.UIManager.GetWindow 'BagWindow'
  if bag and bag:IsOpen() then Qm.UIManager.ReturnOpenWindow() end  -- it would hide the rockets
  match:Ask('CS_PacketFireReq', { matchid = item.ID, pos = room:SelfSlot(), price = price })
end

function Fireworks.Light(item) light(item, 0) end  -- a match from the bag

local function volley(role)
  local rockets = Helper.LoadEffect(kVolley, RoleManager.Instance:RoleRoot())
  local place = role:GetPosition()
  rockets:SetPosition(Vector3(place.x, place.y + kOverhead, place.z))
  rockets:SetAngles(Vector3(0, CameraControl.Instance.node:Angles().y, 0))
  rockets:AddComponent 'LuaBehaviour':StartRoutine(function()
    wait(kShowSeconds)
    destroy(rockets)
  end)
end

Ears():Listen('CS_PacketFireReq', function(fire)
  local room = Room.CurrentRoom()
  if fire.matchid == 0 then return Helper.CheckServerErrorCode(fire.pos) end
  local slot, role = room and RoomSlots.At(room, fire.pos), room and room:RoleAt(fire.pos)
  if not slot or not role then return end
  local who, isGreat = slot.baseinfo, fire.matchid == values.MATCH_ITEMCODE2
  role:StartRoutine(function()
    for _ = 1, isGreat and values.SENIOR_FIRECNT or values.NORMAL_FIRECNT do
      volley(role)
      wait(kVolleySeconds)
    end
  end)
  SoundController.Instance:PlaySoundEffect(kCheers)
  Raise(MsgHandle.MH_Chat, MsgAction.MA_RoomTip, Text('fire_lit', Room.ChatName(who.usersn, who.nick, true)))
  if who.usersn ~= RoleManager.Instance:UID() then return end
  local gift = ItemCell.ThingOf(isGreat and values.FIRE_GIFTID2 or values.FIRE_GIFTID1)
  Hint('fire_gift', gift.Name)
end)

local init = body(SocialRoomWindow, 'OnInit')
function SocialRoomWindow:OnInit()
  init(self)
  local button = 'Container/BottomRight/Fireworks'
  self:OnTap(button, function()
    local _, finger = Helper.TryGetClickButtonPosition(self:GetChild(button), Vector2(0, 0))
    local menu = {}
    for i, code in ipairs { values.MATCH_ITEMCODE1, values.MATCH_ITEMCODE2 } do
      local item, owned = ItemCell.ThingOf(code), BagDataManager.Instance:GetBagItem(code).Number
      local entry = ShopDataManager.Instance:GetItemByItemId(code)
      local isKnown = ItemDataManager.Instance:GetItem(code).ID ~= 0
      local name = isKnown and item.Name or Text 'shop_new'  -- short, for a narrow menu
      local money = Text(entry.CostType == CostType.Diamond and kDiamonds or kGold):lower()
      local caption = owned > 0 and Text('fire_owned', name, owned) or entry.Sale and Text('fire_price', name, entry.Cost, money) or name
      local function go() light(item, owned > 0 and 0 or entry.Cost) end
      local function askForPack()
        Box.Ask(Text 'fire_title', Text('fire_pack', name, entry.Times, entry.Cost, money), go)
      end
      local isPack = owned == 0 and entry.Sale and entry.Times > 1
      menu[i] = MenuButton { _name = caption, _callBack = isPack and askForPack or go }
    end
    Qm.UIManager.OpenWindow('PopupMenuWindow', { finger, menu })
  end)
end
