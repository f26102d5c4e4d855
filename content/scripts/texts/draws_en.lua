Texts.Add('en', {
  [2059] = 'No match this time. Better luck on the next spin!',
  [2070] = 'Your bag is full. The rest is in your mail.',
  [2125] = '{0} won ',
  [2220] = 'Free',
  lottery_title = 'Lucky lights', lottery_once = 'Draw once', lottery_five = 'Draw five', lottery_won = 'You won!',
  lottery_in_bag = 'Whatever you have won is in your bag.',
  lottery_free_today = 'Free today', lottery_next = 'Next free in', lottery_winners = 'Winners',
  lottery_points = 'Points', lottery_brings = '+{0} shop {0:point|points}',
  reels_title = 'Lucky spin', reels_once = 'Spin once', reels_five = 'Spin five',
  reels_free = 'Three of a kind win. Free spins today: {0}',
})

ResultCodes.Add { ERROR_LOTTERY_NOMONEY = 'You cannot pay for this draw.' }
