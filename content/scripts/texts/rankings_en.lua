Texts.Add('en', {
  ranking_charm = 'Charm',
  ranking_charm_about = 'Presents and flowers received',
  ranking_popularity = 'Popularity',
  ranking_popularity_about = 'Likes from others',
  ranking_generosity = 'Generosity',
  ranking_generosity_about = 'Diamonds spent on others',
  ranking_couples = 'Couples',
  ranking_couples_about = 'Closeness of two',
  ranking_dancing = 'Dancing',
  ranking_dancing_about = 'Best rounds',
  ranking_singing = 'Singing',
  ranking_singing_about = 'Best songs',
})
