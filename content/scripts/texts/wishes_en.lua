Texts.Add('en', {
  [2170] = '{0} left',
  [2175] = '{0} h',
  [2176] = '{0} min',
  [2186] = 'You can make a wish now',
  [2187] = 'Your next wish in {0}',
  [2190] = 'I would dance for joy!',
  [2191] = 'Is there a kind soul out there?',
  [2192] = 'I have dreamt of this all week.',
  [2196] = 'You have a wish in the pool already.',
  [2197] = 'Somebody has granted this wish already. Try anyway?',
  [2251] = 'You can grant wishes from level {0} on.',
  [2465] = 'You made a wish come true!',
  wish_menu = 'Wishes', wish_title = 'Wish pool', wish_all = 'All wishes', wish_friends = 'Friends', wish_mine = 'Mine',
  wish_make = 'Make a wish', wish_look = 'View', wish_again = 'Again', wish_top = 'Top',
  wish_manage = 'Manage', wish_managed = 'Done', wish_waiting = 'In the pool', wish_granted = 'Granted',
  wish_none = 'The pool is still. Throw in a wish.', wish_none_there = 'No wishes. The music is enough.',
  wish_gone = 'This wish is gone.', wish_one = 'A wish', wish_grant = 'Grant it', wish_visit = 'Profile',
  wish_how = 'Tap the prices of up to five items, then the cart, then Wish. For one day, anybody can buy them for you.',
  wish_shop = 'To the shop', wish_words = 'A few words, if you like', wish_pin = 'Pin it to the top for {0} {0:diamond|diamonds}',
  wish_cost = 'A wish costs {0} gold.', wish_made = 'Your wish is in the pool. When it comes true, look into your mail.',
  wish_to_pool = 'To the pool', wish_fine = 'Fine',
  server_wishes = 'Something sweet after practice?|For our next party.|I lost a bet. Help!|Just because.'
    .. '|I danced all week for this.|I would share it. A little.',
  server_wish_birthday = 'It is my birthday soon!',
})

ResultCodes.Add {
  ERROR_WISH_NO_ITEM = 'That cannot be wished for.',
  ERROR_WISH_NO_MONEY = 'You cannot pay for this wish.',
  ERROR_WISH_CD = 'You have a wish in the pool already.',
}
