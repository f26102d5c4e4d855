Texts.Add('en', {
  [812001] = 'Thank you',
  [812002] = 'OK',
  [812003] = 'Not now',
  [812004] = 'Use',

  -- Amounts
  item_days = '{0} d',
  [176] = 'You already own {0} for good.',
  [6000] = 'Forever',
  [6001] = '{0} days',
  [8221] = 'x{0}',

  -- Buying
  [1146] = 'It is yours!',
  [9073] = 'Bought! You will find it in your bag.',
  [9132] = 'You do not have enough diamonds.',
  [9133] = 'You do not have enough gold.',
  [9135] = 'Your present is on its way.',
})

ResultCodes.Add {
  ERROR_SHOP_BUY_NO_ITEM = 'This is not for sale like that.',
  ERROR_SHOP_BUY_NO_MONEY = 'You cannot pay for this yet. Dance a little more!',
  ERROR_SHOP_BUY_WRONG_GENDER = 'This is not made for your figure.',
  ERROR_SHOP_BUY_CANNOT_USECARD = 'This coupon does not apply here.',
  ERROR_SHOP_BUY_ZHEKOU_FOREVER = 'You already own this for good.',
}
