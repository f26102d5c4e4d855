Texts.Add('en', {
  [812001] = 'Thank you',
  [812002] = 'OK',
  [812003] = 'Not now',
  [812004] = 'Use',
})
