-- Cleans texts that players write: removes emoji and unwanted line breaks, and replaces forbidden words by stars.

WordFilter = { words = {} }

function WordFilter.Add(words)
  for _, word in ipairs(words) do WordFilter.words[#WordFilter.words + 1] = word:lower() end
end

function Helper.ValidateText(text, lineBreaks)
  text = body(Helper, 'ValidateText')(text, lineBreaks)  -- removes emoji
  if not lineBreaks then text = text:gsub('[\r\n]', '') end
  local lower = text:lower()
  for _, word in ipairs(WordFilter.words) do
    local from = 1
    while true do
      local first, last = lower:find(word, from, true)
      if not first then break end
      text = text:sub(1, first - 1) .. ('*'):rep(last - first + 1) .. text:sub(last + 1)
      from = last + 1
    end
  end
  return text
end
