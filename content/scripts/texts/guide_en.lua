Texts.Add('en', {
  [3500] = 'Tap to go on',
  guide_name = 'Pia',
  guide_what_first = 'What first?',
})
