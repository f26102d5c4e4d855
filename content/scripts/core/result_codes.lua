-- What the player reads when the server says no. Texts by the code's name; ResultCodes.Add{ ERROR_ROOM_FULL = '...' }.

ResultCodes = { texts = {} }

function ResultCodes.Add(texts)
  for name, text in pairs(texts) do ResultCodes.texts[name] = text end
end

function Helper.CheckServerErrorCode_Int(code)
  local name = GetGameEnumName('ret_error_code', code)
  TopUI.Instance:ShowTip(ResultCodes.texts[name] or string.format(Helper.GetLanguage 'unknown_result', code), 0.5, nil)
  return false
end
