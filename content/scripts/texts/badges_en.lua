Texts.Add('en', {
  [118] = 'Take off',
  [2144] = 'View',
  [2288] = 'Wear',
  [9121] = 'Wear',
  [2496] = 'You have no badge yet. The badge hall shows how to earn your first.',
  [2497] = 'No badges yet. The night is young.',
  badges_badges = 'Badges',
  badges_hall = 'Badge hall',
  badges_all = 'All badges',
  badges_mine = 'My badges',
  badges_of = '{0} badges',
  badges_take = 'Collect',
  badges_go = 'Go',
  badges_wear = 'Wear badges',
  badges_worn = 'Worn',
})

ResultCodes.Add {
  ERROR_QUEST_ACH_GET_FAIL = 'This badge is not earned yet, or is yours already.',
}
