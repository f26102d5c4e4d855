-- Stops the player for a moment, to tell or to ask something. A box closes first, and then calls back.

Box = {}

function Box.Tell(text) Qm.UIManager.OpenWindow('MessageBoxWindow', { text }) end

-- False when another box is open: nobody is asked then.
function Box.Ask(question, yes, no)
  return Qm.UIManager.OpenWindow('MessageBoxWindow', { question, function(agrees)
    local answer = agrees and yes or not agrees and no
    if answer then answer() end
  end })
end

-- A line that passes by by itself: Hint 'looks_nothing', or Hint('bag_room_made', 5)
function Hint(id, ...) TopUI.Instance:ShowTip(Text(id, ...), 0.5, nil) end
