-- Texts of the game by id and by key, in every language. `texts/` holds one file a language and subject; they call
-- Texts.Add('en', { [361] = 'Leave the game?', launch_checking = 'Checking for news' }).

Texts = { languages = {} }

-- Numbers of texts that several scripts show.
Texts.kTooLittleGold, Texts.kNoGuild, Texts.kInYourBag, Texts.kUse = 27, 2338, 9073, 812004

local all = {}  -- the texts themselves, by language

-- Texts.languages.en.server_notice = 'At eight.' changes a text. Changing one that does not exist is an error, and so
-- is removing one: use ''.
local function changes(texts)
  return { __index = texts, __pairs = function() return next, texts end, __newindex = function(_, id, text)
    if not (all.en and all.en[id]) then error('there is no text ' .. id .. ' to change', 2) end
    if type(text) ~= 'string' then error(("'%s' is %s, and no text"):format(id, text), 2) end
    texts[id] = text
  end }
end

function Texts.Add(language, entries)
  if not all[language] then
    all[language] = {}
    Texts.languages[language] = setmetatable({}, changes(all[language]))
  end
  local known = all[language]
  for id, text in pairs(entries) do
    if known[id] then error('the text ' .. id .. ' is there twice (' .. language .. ')', 2) end
    known[id] = text
  end
end

local function text(id)
  id = math.tointeger(tonumber(id)) or id -- templates write numbers as strings
  local own, english = all[Game.VERSION_LANGUAGE], all.en
  local found = own and own[id] or english and english[id]
  if not found then Missing.Report('text', tostring(id)) end
  return found or tostring(id)
end

Helper.GetLanguage = text

-- Returns a text with {0}, {1}, ... filled in: Text('friends_in_room', 12). {0:day|days} chooses by the number.
function Text(id, ...)
  local values = { ... }
  return (text(id):gsub('{(%d):?([^{}]*)}', function(place, words)
    local value = values[place + 1] and tostring(values[place + 1])
    if not value or words == '' then return value end
    local one, many = words:match '^(.-)|(.*)$'
    return value == '1' and one or many
  end))
end
