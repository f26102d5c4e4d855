-- Opens the shop at an item: on its page, with a search for its name.

ShopDoor = {}

local page, big = TraceWindowType, Qm.BIGTYPE
local pages = {
  [0] = page.Shop_Suit_Ones, page.Shop_Suit_HairStyle, page.Shop_Suit_Coat, page.Shop_Suit_Pants, page.Shop_Suit_Shoes,
  page.Shop_Suit_Face, [201] = page.Shop_Suit_Wing, [209] = page.Shop_Suit_Face,
}

local function pageOf(item)
  if item.Type == big.BIGTYPE_QICHONG then return page.Shop_Mount end
  return item.Type == big.BIGTYPE_AVATAR and (pages[item.SubType] or page.Shop_Suit_Body)
end

function ShopDoor.OpenAt(code)
  local item = ItemDataManager.Instance:GetItem(code)
  local found = pageOf(item)
  Qm.UIManager.OpenWindow('ShopWindow', {})
  local shop = Qm.UIManager.GetWindow 'ShopWindow'
  if not shop or not found or #ShopDataManager.Instance:GetItemShops(code) == 0 then return end
  shop:DoChangePage { found }
  shop.shopNormal:OnSerchCallBack { item.Name, 0, 0, 0 }
end
