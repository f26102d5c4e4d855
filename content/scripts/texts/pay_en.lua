-- The platform, topping up, VIP and the currency bar.

Texts.Add('en', {
  -- The currency bar
  [2135] = 'Bought!',
  [2265] = 'Gold pays for everyday things. Every round brings some, and diamonds buy more.',
  [2266] = 'Diamonds pay for the finest things. Top up to get more.',
  [2267] = 'Each round that you dance or sing takes a heart, and may bring a gift if you earn a star. ' ..
    'Hearts grow back by themselves, and diamonds buy more.',
  [2283] = '{0}0K',  -- ten thousands
  amount_in_millions = '{0}M',
  [2397] = 'You do not have enough gold.',
  [9301] = 'A coupon takes diamonds off a purchase.',
  [9351] = 'Buy {0} {0:token|tokens} for {1}?',
  [9358] = 'One token is one try at the claw machine.',
  riches_buy_gold = 'Today: {1} gold for {0} {0:diamond|diamonds}',
  riches_buy_hearts = 'Spend {0} {0:diamond|diamonds} on {1} {1:heart|hearts}?',
  riches_hearts = 'Hearts',
  riches_top_up = 'You do not have enough diamonds. Top up now?',

  -- Topping up
  [7015] = ' ¥',
  pay_double = 'Double',
  pay_all = 'All offers and VIP',
  pay_other_ways = 'Other ways to pay',
  pay_first_doubled = 'Double diamonds the first time you buy each.',
  pay_offers = 'Offers',
  pay_no_offers = 'There are no offers right now.',
  pay_waiting = 'Waiting for the store',
  pay_store_silent = 'The store has not answered. What you have paid for arrives by itself.',
  pay_on_its_way = 'Thank you! Your diamonds are on their way.',
  pay_arrived = 'Your diamonds have arrived.',
  pay_cancelled = 'The purchase was cancelled.',
  pay_failed = 'The payment failed. Nothing was charged.',
  server_no_product = 'This is not on sale at that price.',
  server_no_order_now = 'The store is busy. Please try again in a minute.',
  server_month_card = 'Here are the diamonds of your month card.',
  first_pay_title = 'First top-up gift',
  first_pay_about = 'Top up any amount once, and all of this is yours.',

  -- The desktop's store
  store_title = 'Test store',
  store_about = 'This is a stand-in for a phone\'s store. It takes no money: choose how the payment ends.',
  store_product = '{0}: {1} {1:diamond|diamonds}',
  store_free = 'No charge',
  store_pay = 'Let it succeed',
  store_fail = 'Let it fail',
  store_silent = 'Never answer',

  -- VIP
  [2051] = 'Today\'s gift for VIP {0}',
  [4113] = ' days', one_day = ' day',
  [9181] = 'The gift is yours.',
  vip_level = 'VIP {0}',
  vip_more = 'Top up [ffbf2f]{0}[-] more {0:diamond|diamonds} to reach VIP {1}',
  vip_highest = 'You have reached the highest level.',
  vip_yours = 'Your level',
  vip_from = 'From {0} {0:diamond|diamonds}',
  vip_gifts = 'VIP gifts',
  vip_title = 'VIP',
  vip_gift_short = 'Gift',
  vip_gift = 'Gift of this level',
  pay_gift_tip = 'A thank-you from the town.',
  vip_present = 'Daily gift',
  vip_collect = 'Collect',
  vip_collected = 'Collected',
  vip_privileges = 'Privileges',
  vip_privilege_list = '{0} gold as a gift every day\n{1} hearts and some roses with it\n'
    .. 'VIP rooms for twenty players\nThis level\'s mark beside your name',

  -- The platform
  [4150] = 'Shared!',
  [4151] = 'Nothing was shared.',
  [4152] = 'Sharing did not work. Please try again.',
  share_title = 'Share',
  share_facebook = 'Facebook',
  share_line = 'Line',
  platform_by_qq = 'With a QQ account',
  platform_by_wx = 'With a WeChat account',
  platform_no_channel = "can't find channel config!",
})

ResultCodes.Add {
  ['8301'] = 'Top up a little more to get this gift.',
  ['8302'] = 'You have already collected this.',
  ['8303'] = 'You do not have enough diamonds.',
}
