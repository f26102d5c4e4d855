-- The server sells and gives what these scripts name: the content builder asks here, and writes the answer down for it.

function CatalogueForServer()
  local all = Qm.Catalogue()
  for _, item in ipairs(ItemDataManager.Instance:All()) do
    all.items:Add(Qm.CatalogueItem { id = item.ID, type = item.Type, subType = item.SubType, site = item.Site,
      isTimed = item.BagType == BagType.TIME, value = item.Value, group = item.Group, gender = item.Gender,
      subItems = item.SubItems, subItemNums = item.SubItemNums })
  end
  for name, value in pairs(GlobalConfig.values) do all.values:Add(Qm.CatalogueValue { name = name, value = value }) end
  for name, text in pairs(Texts.languages.en) do
    if tostring(name):find '^server_' then all.texts:Add(Qm.CatalogueText { name = name, text = text }) end
  end
  return Messages.Write(all)
end
