-- Texts of the game by id and by key, in every language. `texts/` holds one file a language and subject; they call
-- Texts.Add('en', { [361] = 'Leave the game?', launch_checking = 'Checking for news' }).

Texts = { languages = {} }

-- Numbers that several scripts show.
Texts.kTooLittleGold, Texts.kNoGuild, Texts.kInYourBag, Texts.kUse = 27, 2338, 9073, 812004

-- Texts.languages.en.server_notice = 'At eight.' changes a text; to change one that is not there is a slip.
local changes = { __newindex = function(language, id, text)
  local english = Texts.languages.en
  if not english or rawget(english, id) == nil then error('there is no text ' .. id .. ' to change', 2) end
  rawset(language, id, text)
end }

function Texts.Add(language, entries)
  local known = Texts.languages[language]
  if not known then
    known = setmetatable({}, changes)
    Texts.languages[language] = known
  end
  for id, text in pairs(entries) do
    if known[id] then error('the text ' .. id .. ' is there twice (' .. language .. ')', 2) end
    rawset(known, id, text)
  end
end

local function text(id)
  id = math.tointeger(tonumber(id)) or id -- templates write their numbers as texts
  local own, english = Texts.languages[Game.VERSION_LANGUAGE], Texts.languages.en
  local found = own and own[id] or english and english[id]
  if not found then Missing.Report('text', tostring(id)) end
  return found or tostring(id)
end

Helper.GetLanguage = text

-- With its blanks filled, {0} first: Text('friends_in_room', 12). After a number, {0:day|days} is the word that goes with it.
function Text(id, ...)
  local values = { ... }
  return (text(id):gsub('{(%d):?([^{}]*)}', function(place, words)
    local value = values[place + 1] and tostring(values[place + 1])
    if not value or words == '' then return value end
    local one, many = words:match '^(.-)|(.*)$'
    return value == '1' and one or many
  end))
end
