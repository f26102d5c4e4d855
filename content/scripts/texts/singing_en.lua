-- A karaoke round and its mixers.
Texts.Add('en', {
  [4132] = 'The game cannot hear you. Check that there is a microphone, and that the game may use it.',
})
