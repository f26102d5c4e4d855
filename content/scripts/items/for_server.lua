-- Lists for the server what these scripts sell and give: the content builder writes the result to a file.

local function isWhole(value, least) return math.type(value) == 'integer' and value >= least and value < 2 ^ 31 end

-- Adds the tasks as values, such as TASKS_daily_1_item. Checks them here, since the server would refuse a wrong one only
-- when a player has done it. Prizes and gifts for time online need no deed.
local function addTasks(values)
  local ids = {}
  for name, tasks in pairs(TaskLists) do
    local isTuning = name ~= 'plan'  -- the growth plan is for sale
    local function add(key, value) values:Add(Qm.CatalogueValue { name = key, value = value, isTuning = isTuning }) end
    add('TASKS_' .. name, #tasks)
    local isDone = name == 'daily' or name == 'growth' or name == 'plan'
    for i, task in ipairs(tasks) do
      local id = (isDone and '' or name) .. tostring(task.id)
      local isGivenForGood = task.count == -1 and ItemDataManager.Instance:GetItem(task.item).BagType == BagType.TIME
      if ids[id] or not isWhole(task.id, 0) or isDone and not Deeds[task.deed] or not isWhole(task.goal, 1) or not Goods.Knows(task.item) or
          not (isWhole(task.count, 1) or isGivenForGood) or not isWhole(task.points, 0) or
          not Texts.languages.en[task.text] then
        error(("content/scripts/tasks/lists.lua: task %d of '%s' needs a number of its own, a deed, a goal, a thing that is there, "
          .. "how many, points, and a text of content/scripts/texts"):format(i, name), 0)
      end
      ids[id] = true
      for _, column in ipairs { 'id', 'deed', 'goal', 'item', 'count', 'points' } do
        add(('TASKS_%s_%d_%s'):format(name, i, column), task[column])
      end
    end
  end
end

function CatalogueForServer()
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
  for name, isTuning in pairs(GlobalConfig.areTuning) do
    local value = GlobalConfig.values[name]
    if not isWhole(value, 0) then
      error(("%s: '%s' of GlobalConfig is %s, and not a whole number from 0 on"):format(GlobalConfig.Place(name), name, value), 0)
    end
    all.values:Add(Qm.CatalogueValue { name = name, value = value, isTuning = isTuning })
  end
  addTasks(all.values)
  for name, text in pairs(Texts.languages.en) do
    if tostring(name):find '^server_' then all.texts:Add(Qm.CatalogueText { name = name, text = text }) end
  end
  return Messages.Write(all)
end
