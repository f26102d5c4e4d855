-- The classic mode.
Texts.Add('en', {
  [818000] = 'ROUND {0}',
  [818001] = '1. Press the arrows that appear, in their order',
  [818002] = '2. Then hit the drum when the ball is in the ring',
  [818003] = "The dark keys are your partner's",
})
