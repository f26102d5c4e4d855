Texts.Add('en', {
  [2] = 'Cancel',
  [171] = 'For {0} days',
  [268] = 'Leave the festival?',
  [2296] = 'New: {0}',
  [4153] = 'This device is known to have trouble with the game. It may stop now and then.',
  [8034] = '{0} seconds left',
})
