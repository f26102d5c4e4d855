Texts.Add('en', {
  world_being_built = 'They are still building here. Come back soon!',
  world_needs_name = 'What shall we call you?',
  world_level_up = 'You have reached a new level.',
  [8416] = 'For two',
  [8417] = 'For {0}',
})

ResultCodes.Add {
  ERROR_ITEM_CHANGE_NICK_ALREADY = 'Somebody already has this name.',
  ERROR_ITEM_CHANGE_NICK_INVALID = 'This name has signs that nobody can call.',
}
