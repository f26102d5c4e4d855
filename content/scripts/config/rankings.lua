-- What each ranking is about.
Config = Config or {}
Config['Qm.RankRewardInfo'] = {
  key = 'id',
  texts = { 'rankName', 'info1' },
  { id = 1, rankName = 'ranking_charm', info1 = 'ranking_charm_about' },
  { id = 2, rankName = 'ranking_popularity', info1 = 'ranking_popularity_about' },
  { id = 3, rankName = 'ranking_generosity', info1 = 'ranking_generosity_about' },
  { id = 4, rankName = 'ranking_couples', info1 = 'ranking_couples_about' },
  { id = 6, rankName = 'ranking_dancing', info1 = 'ranking_dancing_about' },
  { id = 7, rankName = 'ranking_singing', info1 = 'ranking_singing_about' },
}
