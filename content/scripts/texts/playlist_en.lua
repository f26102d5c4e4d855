Texts.Add('en', {
  playlist_21 = 'Paper Boats',
  playlist_22 = 'Glass Harbour',
  playlist_23 = 'Last Tram Home',
  playlist_24 = 'Spice and Thunder',
  playlist_25 = 'Kites on the Roof',
  playlist_26 = 'Nine Bells Running',
  playlist_27 = 'Copper Sun',
  playlist_28 = 'Crooked Parasol',
  playlist_101 = 'Lanterns at Six',
  playlist_102 = 'Try It On',
})
