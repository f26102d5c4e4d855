-- The server sells and gives what these scripts name: the content builder asks here, and writes the answer down for it.

-- Else a task would be refused when somebody has done it.
local function checkTasks()
  for name, tasks in pairs(TaskLists) do
    for i, task in ipairs(tasks) do
      local isGivenForGood = task.count == -1 and ItemDataManager.Instance:GetItem(task.item).BagType == BagType.TIME
      if not Goods.Knows(task.item) or not (task.count > 0 or isGivenForGood) or task.goal < 1 then
        error(("content/scripts/tasks/lists.lua: task %d of '%s' needs a goal, a thing that is there, and how many")
          :format(i, name), 0)
      end
    end
  end
end

function CatalogueForServer()
  Goods.CheckTerms()
  checkTasks()
  local all = Qm.Catalogue()
  for _, item in ipairs(ItemDataManager.Instance:All()) do
    all.items:Add(Qm.CatalogueItem { id = item.ID, type = item.Type, subType = item.SubType, site = item.Site,
      isTimed = item.BagType == BagType.TIME, value = item.Value, group = item.Group, gender = item.Gender,
      subItems = item.SubItems, subItemNums = item.SubItemNums, value2 = item.Value2, name = item.Name,
      charm = item.Charm })
    for _, entry in ipairs(ShopDataManager.Instance:GetItemShops(item.ID)) do
      if entry.Sale then
        all.offers:Add(Qm.CatalogueOffer { shopID = entry.ShopID, item = entry.ID, cost = entry.Cost,
          costType = entry.CostType, times = entry.Times, needVipLv = entry.NeedVipLv })
      end
    end
  end
  for name, value in pairs(GlobalConfig.values) do
    if value < 0 then error(("'%s' of GlobalConfig is %d"):format(name, value), 0) end
    all.values:Add(Qm.CatalogueValue { name = name, value = value })
  end
  for name, text in pairs(Texts.languages.en) do
    if tostring(name):find '^server_' then all.texts:Add(Qm.CatalogueText { name = name, text = text }) end
  end
  return Messages.Write(all)
end
