-- The bubble mode.
Texts.Add('en', {
  [820002] = 'or a click',
  [820003] = 'Fill the bar!',
  [820004] = 'Round',
  [820005] = 'Tap a bubble when its ring has closed around it',
})
