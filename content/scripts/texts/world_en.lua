Texts.Add('en', {
  world_being_built = 'They are still building here. Come back soon!',
  world_needs_name = 'What shall we call you?',
})
