-- The bubble mode.
Texts.Add('en', {
  [820002] = 'or a click',
  [820003] = 'Fill the bar to earn your show!',
  [820004] = 'Round',
  [820005] = 'Tap a bubble when its ring has closed around it',
})
