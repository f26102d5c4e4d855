-- Pets, and the box that asks for a name.

Texts.Add('en', {
  [2445] = 'That name cannot be used. Is there a space at its end?',
  [9193] = 'Enter a name first.',
  [7001] = 'Stage {0} of 3',
  [7002] = 'The next stage needs {0}',
  [7003] = 'Your pet is fully grown.',
  [7005] = 'Stage {0}',
  [7011] = 'The pet you take along learns from every dance and adds its skill to your rewards. A round costs ' ..
    '10 fullness; at 0 it waits for food.',
  [7012] = 'Pet care',
  [7016] = 'Pet name',
  [7017] = 'Up to 12 letters.',
  [7018] = 'Your pet has evolved!',
  [7019] = 'Fully grown',
  [7020] = 'Evolve',
  [7021] = 'Pets need Paw Crystals to evolve.|Tap the crystal under Evolve to buy those you lack.|' ..
    'A second pet of a kind turns into crystals.',
  [864000] = 'Bought! Your new friend waits under Pets.',
  pet_title = 'Pets',
  pet_none = 'You have no pet yet.',
  pet_where = 'The shop has six, under Items and Useful.',
  pet_shop = 'To the shop',
  pet_take = 'Take along',
  pet_leave = 'Send home',
  pet_feed = 'Feed',
  pet_level = 'Lv.',
  pet_skill = 'Skill',
  pet_fullness = 'Fullness',
  pet_foods = 'Tap a food to feed',
  pet_costs = 'It costs',
  pet_looks = 'Looks',
  pet_use = 'Choose',
  pet_in_use = 'Chosen',
  pet_not_reached = 'Not yet',
  pet_level_up = 'Level up',
  pet_twice = 'Twins!',
  pet_resolved = 'You have this pet already, so you get crystals.',
})

ResultCodes.Add {
  ERROR_PET_FEED_NOITEM = 'You have none of this food.',
  ERROR_PET_FEED_FULL = 'Your pet is full.',
  ERROR_PET_HUNGRY = 'Your pet is too hungry. Feed it first.',
  ERROR_PET_NOEVOL_ITEM = 'You need more Paw Crystals.',
  ERROR_PET_EVOL_NOLEVEL = 'Your pet needs a higher level. Take it dancing!',
}
