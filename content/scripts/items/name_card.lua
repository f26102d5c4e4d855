-- Renames the player, which costs a Name Card.

NameCard = {}

local kHasNone = 1071

local function ask(name)
  AskServerOnce('CS_PacketChangeNickReq', { newnick = name }, function(answer)
    if not answer or not Helper.CheckServerErrorCode(answer.res) then return end
    Hint('name_card_done', name)
    GameNetHandler.Instance:GetSelfUserInfoReq()
  end)
end

function NameCard.Use()
  local card, own = ItemDataManager.Instance:GetItem(ItemID.ChangeNameCard), RoleManager.Instance:SelfData().Name
  if not BagDataManager.Instance:CheckHasItem(card.ID) then
    return Qm.UIManager.OpenWindow('ItemPurchaseMessageBox', { Text(kHasNone, card.Name), card.ID })
  end
  Qm.UIManager.OpenWindow('ModifyNameWindow', { card.Name, Text 'name_card_hint', function(answer)
    if answer[1] and answer[2] ~= own then ask(answer[2]) end
  end, own })
end
