-- Texts for the server's error codes. Each feature adds the texts of its own codes, beside its other texts:
--
--   ResultCodes.Add { ERROR_ROOM_FULL = 'This room is full.' }
--
-- A code without a name is written as its number in quotes. Codes without a text get a general one with the number.

ResultCodes = { texts = {}, steps = {} }

function ResultCodes.Add(texts)
  for name, text in pairs(texts) do
    local code = Qm.ret_error_code[name] or tonumber(name)
    if code then ResultCodes.texts[code] = text else Missing.Report('result code', name) end
  end
end

-- Sets what happens after the texts of these results, such as an offer to buy what is missing.
function ResultCodes.Then(names, step)
  for _, name in ipairs(names) do ResultCodes.steps[Qm.ret_error_code[name]] = step end
end

function ResultCodes.Text(code)
  return ResultCodes.texts[code] or Text('unknown_result', code)
end

function Helper.CheckServerErrorCode_Int(code)
  TopUI.Instance:ShowTip(ResultCodes.Text(code), 0.5, nil)
  if ResultCodes.steps[code] then ResultCodes.steps[code]() end
  return false
end
