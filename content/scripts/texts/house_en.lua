-- The couple's house.

Texts.Add('en', {
  [8253] = 'A baby would like to live here. It comes when the two of you have reached closeness {0}: dance together!',
  [8288] = 'Your first baby has to be all grown up before a second one comes.',
  [8301] = 'The shop for babies opens soon.',
  [8319] = 'You two have no such baby yet.',
  [8321] = 'Tasks make babies hungry. Bottles, fruit and porridge fill them up again.',
  [8322] = "Tasks take some of a baby's joy. Toys bring it back.",
  [8323] = 'Take your baby out with you: each dance makes it more active. Tasks need that.',
  [8414] = 'Not while somebody rides with you.',
  house_closed = 'You cannot go home just now.',
  house_food = 'Food', house_joy = 'Joy', house_activity = 'Activity',
  house_feed = 'Feed', house_play = 'Play', house_go_out = 'Go out', house_come_home = 'Home',
  house_tasks = 'Tasks', house_growth = 'Growth', house_photo = 'Photo', house_shop = 'Shop', house_adopt = 'Adopt',
})

ResultCodes.Add {
  ERROR_HOUSE_POS_NOTINHOUSE = 'You are not at home.',
}
