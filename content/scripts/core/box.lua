-- Stops the player for a moment, to tell or to ask something. A box closes first, and then calls back.

Box = {}

-- Without a title the heading is that of the window behind it.
function Box.Tell(text, title) Qm.UIManager.OpenWindow('MessageBoxWindow', title and { title, text } or { text }) end

-- False when another box is open: nobody is asked then.
function Box.Ask(question, yes, no, title)
  local function answer(agrees)
    local step = agrees and yes or not agrees and no
    if step then step() end
  end
  return Qm.UIManager.OpenWindow('MessageBoxWindow', title and { title, question, answer } or { question, answer })
end

-- A line that passes by by itself: Hint 'looks_nothing', or Hint('bag_room_made', 5)
function Hint(id, ...) TopUI.Instance:ShowTip(Text(id, ...), 0.5, nil) end
