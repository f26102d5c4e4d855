Texts.Add('en', {
  [361] = 'Leave the game?',
  [10001] = '{0} days',
  [10002] = 'Forever',
  unknown_result = 'That did not work (%d). Please try again.',
})
