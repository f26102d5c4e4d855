Texts.Add('en', {
  lesson_film_pads = 'Tap the pads in the order of the arrows.',
  lesson_film_clap = 'And clap when the ball reaches the jingle!',
  lesson_film_falling = 'Notes fall on their line. Touch it as they land.',
  lesson_film_drum = 'Red is the skin of the drum, blue is its rim.',
  lesson_film_bubbles = 'Pop each bubble as its ring closes.',
  lesson_film_result = 'That was your first round. Look at you!',
})
