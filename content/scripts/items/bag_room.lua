-- The size of the bag. The player buys room in pockets, which the server counts as items of their own.

BagRoom = {}

local function value(name) return Helper.GetGlobalConfig(name) end

local purchase = AwaitedAnswer('CS_PacketItemBuyBagRes', function(answer)
  if Helper.CheckServerErrorCode(answer.res) then Hint('bag_room_made', value 'BAG_POCKET') end
end)

-- Returns how many kinds of things the bag holds, from the items that the server lists.
function BagRoom.Count(infos)
  for _, info in ipairs(infos) do
    if info.itemcode == ItemID.BagExpansionCard then return value 'BAG_LIMIT' + info.itemcnt * value 'BAG_POCKET' end
  end
  return value 'BAG_LIMIT'
end

local function buy()
  if RoleManager.Instance:SelfData().Gold < value 'BAG_POCKET_PRICE' then
    return MoneyExchangeWindow.Offer(Texts.kTooLittleGold, BagRoom.Ask)
  end
  purchase:Ask 'CS_PacketItemBuyBagReq'
end

function BagRoom.Ask()
  local bag = BagDataManager.Instance
  if bag.BagLimit >= value 'BAG_LIMIT' + value 'BAG_POCKETS_MOST' * value 'BAG_POCKET' then
    return Helper.CheckServerErrorCode(Qm.ret_error_code.ERROR_ITEM_BUY_BAG_LIMIT)
  end
  local question = bag:CheckBagExtends(1) and 'bag_room_full' or 'bag_room_ask'
  Box.Ask(Text 'bag_bag', Text(question, bag:Size(), bag.BagLimit, value 'BAG_POCKET', value 'BAG_POCKET_PRICE'), buy)
end

ResultCodes.Then({ 'ERROR_SHOP_BUY_NO_SLOT', 'ERROR_FRAG_BAGFULL', 'ERROR_MYSTERY_SHOP_BUY_BAGFULL',
                   'ERROR_LOTTERY_SHOP_BAGFULL', 'ERROR_NOTE_FETCH_NO_SLOT' }, BagRoom.Ask)
