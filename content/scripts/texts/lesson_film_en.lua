Texts.Add('en', {
  [860000] = 'Learn to dance',
  [860001] = 'Choose a dance. Watch a round, or try it with the teacher.',
  [860002] = 'How to play',
  [860003] = 'Try it',
  [860004] = 'Watch',
  [860005] = 'First steps',
  [860006] = 'Leave this room first: a lesson has a room of its own.',
  [860010] = 'Classic',
  [860011] = 'Drum',
  [860012] = 'Bubbles',
  [2490] = 'Leave the room to watch this?',
  [2323] = 'A row of arrows appears. Tap them in order with your left thumb. Then, as the ball reaches the ring, '
    .. 'tap the beat with your right.',
  [2324] = 'Notes fall down four lanes. Touch each key as its note lands. Keep your finger down on long notes, '
    .. 'and follow them when they slide.',
  [2325] = 'Notes roll towards the ring. Strike the drum of the same colour and sign as each one arrives, and both '
    .. 'drums for a big note. In a roll, drum as fast as you can.',
  [2326] = 'Bubbles appear all over the stage. Pop each one as its ring closes. Hold the long ones, and follow '
    .. 'those that move.',

  lesson_done = 'Lesson done! Now try a real song.',
  lesson_film_hello = "That's you on the stage! Watch how it's done.",
  lesson_film_pads = 'Tap the pads in the order of the arrows.',
  lesson_film_clap = 'Then tap the beat, just as the ball reaches the ring!',
  lesson_film_rows = 'The rows grow longer. First the arrows, then the beat.',
  lesson_film_falling = 'Notes fall down their lanes. Touch the key as they land.',
  lesson_film_hold = 'Keep your finger down for as long as a long note lasts.',
  lesson_film_drum = 'Strike just as a note reaches this ring.',
  lesson_film_colours = 'Each note has the colour and the sign of its drum. A big one wants both!',
  lesson_film_bubbles = 'Pop each bubble as its ring closes.',
  lesson_film_combo = 'Hit one after another, and your combo grows.',
  lesson_film_ranking = 'Up on the left you see who leads.',
  lesson_film_yours = 'Seen enough? Leave by the door and try it yourself!',
  lesson_film_no_gifts = 'Dance it to earn gifts',
  lesson_film_pointer = 'x:{0} y:{1} w{2} h{3} time:{4}',
  lesson_film_result = 'That was your first round. Look at you!',
})
