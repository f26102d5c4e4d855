-- The phone's back key, and Escape on a desktop.

function TopTouchEffect:onQuitButtonClick()
  if BackKey.LeadsBack() then return end
  if Match.current then return Match.current:OnBack() end  -- a dancer has no pad to leave by
  body(TopTouchEffect, 'onQuitButtonClick')(self)
end
