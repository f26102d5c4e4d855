Texts.Add('en', {
  world_needs_name = 'What shall we call you?',
  world_level_up = 'You have reached a new level.',
  [448] = '{0} is not open yet.',
  [2389] = 'For you',
  [7022] = 'Your pet is hungry.',
  [8055] = '+{0} experience',
  [8056] = '+{0} for the two of you',
  [8416] = 'For two',
  [8417] = 'For {0}',
  [9001] = 'The bag is full.',
  [9049] = 'Come and dance!',
})

ResultCodes.Add {
  ERROR_ITEM_CHANGE_NICK_ALREADY = 'Somebody already has this name.',
  ERROR_ITEM_CHANGE_NICK_INVALID = 'This name has signs that nobody can call.',
}
