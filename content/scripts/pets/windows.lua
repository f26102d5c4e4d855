-- The shop's button in the pets' window, and the window that tells a pet's new level.

local kToAPage = 2  -- tells the shop to open a page; pets are on the page of rides

function PetWindow:onBtnShopClicked() Qm.UIManager.OpenWindow('ShopWindow', { kToAPage, TraceWindowType.Shop_Mount }) end

PetLevelUpWindow = class(WindowScript)

function PetLevelUpWindow:OnInit()
  self:On('Board/Ok', function() Qm.UIManager.CloseWindow('PetLevelUpWindow', true) end)
end

function PetLevelUpWindow:OnOpen()
  local manager = PetManager.Instance
  local pet = manager.currentPet
  manager.isLevelUp = false
  if not pet then return end
  local name = pet.name ~= '' and pet.name or ItemDataManager.Instance:GetItem(pet.itemcode).Name
  ItemCell.Show(self.window:GetChild 'Board/Pet', pet.itemcode, 0)
  self:Part('Label', 'Board/Name').text = name
  self:Part('Label', 'Board/Level').text = Text 'pet_level' .. pet.level
  self:Part('Label', 'Board/Skill').text = manager:getPetSkillDesc(pet)
end
