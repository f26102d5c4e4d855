-- The platform, topping up, VIP and the currency bar.

Texts.Add('en', {
  -- The currency bar
  [2135] = 'Bought!',
  [2265] = 'Gold pays for everyday things. Every round brings some, and diamonds buy more.',
  [2266] = 'Diamonds pay for the finest things. Top up to get more.',
  [2267] = 'Hearts are your energy. They grow back by themselves, and diamonds buy more.',
  [2283] = '{0}0K',  -- ten thousands
  [2397] = 'You do not have enough gold.',
  [9301] = 'A discount card takes diamonds off a purchase.',
  [9351] = 'Buy {0} tokens for {1} {2}?',
  [9358] = 'One token is one try at the claw machine.',
  riches_buy_gold = 'Spend %d diamonds on %d gold?',
  riches_buy_hearts = 'Spend %d diamonds on %d hearts?',
  riches_hearts = 'Hearts',
  riches_top_up = 'You do not have enough diamonds. Top up now?',

  -- The platform
  platform_no_channel = "can't find channel config!",
})
