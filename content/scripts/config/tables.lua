-- Rows of configuration tables that scripts add. The client reads most tables from files; rows that no file has are
-- listed here in their order, by the name of their type:
--
--   Config['Qm.RankRewardInfo'] = { key = 'id', texts = { 'rankName' }, { id = 1, rankName = 'ranking_charm' } }
--
-- The members listed in `texts` hold names of texts. The client asks for these rows if its table lacks one.

Config = Config or {}

local function classOf(name)
  local found = _G
  for part in name:gmatch '[^.]+' do found = found and found[part] end
  return found
end

local function inWords(typeName, fields)
  local row = {}
  for member, value in pairs(fields) do row[member] = value end
  for _, member in ipairs(Config[typeName].texts or {}) do
    row[member] = row[member] and Text(row[member])
  end
  return row
end

local function toRow(typeName, fields) return classOf(typeName)(inWords(typeName, fields)) end

function LoadConfigFromBuffer(bytes, typeName, rows)
  if bytes then QmUtils.RowReader.Read(bytes, typeName, rows) end
end

function GetLuaConfig(typeName, key)
  local rows = Config[typeName]
  for _, fields in ipairs(rows or {}) do
    if fields[rows.key] == key then return inWords(typeName, fields) end
  end
end

function LuaHashConfigToCS(typeName, key)
  local fields = GetLuaConfig(typeName, key)
  return fields and classOf(typeName)(fields)
end

function LuaVectorConfigToCS(typeName, index)
  local fields = (Config[typeName] or {})[index + 1]
  return fields and toRow(typeName, fields)
end

function LuaConfigsToDictionary(typeName, map)
  local rows = Config[typeName] or {}
  for _, fields in ipairs(rows) do map[fields[rows.key]] = toRow(typeName, fields) end
end

function LuaConfigsToList(typeName, list)
  for _, fields in ipairs(Config[typeName] or {}) do list:Add(toRow(typeName, fields)) end
end
