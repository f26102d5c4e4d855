-- Message boxes that tell or ask the player something. A box closes before it runs its callback.

Box = {}

-- Numbers are texts here, too.
local function words(text) return type(text) == 'number' and tostring(math.tointeger(text) or text) or text end

-- Box.Tell(text), or Box.Tell(title, text)
function Box.Tell(title, text) Qm.UIManager.OpenWindow('MessageBoxWindow', { words(title), words(text) }) end

-- `deed` is the button's word in place of OK, in coral, if something would be lost. False if another box is open.
function Box.Ask(title, question, yes, no, deed)
  local function answer(agrees)
    local step = agrees and yes or not agrees and no
    if step then step() end
  end
  return Qm.UIManager.OpenWindow('MessageBoxWindow', { words(title), words(question), answer, deed })
end

-- Shows a text that disappears by itself: Hint 'looks_nothing', or Hint('bag_room_made', 5)
function Hint(id, ...) TopUI.Instance:ShowTip(Text(id, ...), 0.5, nil) end
