-- What each ranking is about.
Config = Config or {}
Config['Qm.RankRewardInfo'] = {
  key = 'id',
  { id = 1, rankName = 'Charm', info1 = 'Presents and flowers received' },
  { id = 2, rankName = 'Popularity', info1 = 'Likes from others' },
  { id = 3, rankName = 'Generosity', info1 = 'Diamonds spent on others' },
  { id = 4, rankName = 'Couples', info1 = 'Closeness of two' },
  { id = 6, rankName = 'Dancing', info1 = 'Best rounds' },
  { id = 7, rankName = 'Singing', info1 = 'Best songs' },
}
