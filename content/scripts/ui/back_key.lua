-- The phone's back key, and Escape on a desktop.

function TopTouchEffect:onQuitButtonClick()
  if BackKey.LeadsBack() then return end
  if Match.current then return Match.current:OnBack() end  -- dancers see no button to leave a match
  body(TopTouchEffect, 'onQuitButtonClick')(self)
end
