-- Uploads, and the media service.
Texts.Add('en', {
  -- Its address from host, port and path: in a private network, and elsewhere.
  [8306] = 'http://{0}:{1}/{2}',
  [4338] = 'http://{0}:{1}/{2}',
  media_service = 'the media service',
  media_no_service = 'This server takes no uploads.',
  media_no_file = 'The file cannot be read.',
  media_uploading = 'Uploading',
  media_cancel = 'Cancel',
  server_media_stranger = 'Please sign in again.',
  server_media_form = 'That cannot be uploaded.',
  server_media_large = 'The file is too large.',
  server_media_full = 'You have no room for more uploads. Delete some first.',
  server_media_fast = 'Too many uploads. Wait a moment.',
  server_media_unknown = 'You have no such upload.',
  server_media_again = 'You share this recording already.',
  server_media_shelf = 'You share as many as you may. Take one down first.',

  -- What inhabitants say about each other's recordings
  server_remark_start = 'Here we go!',
  server_remark_look = 'I love this outfit',
  server_remark_chorus = 'The chorus!!',
  server_remark_again = 'Third time I watch this',
  server_remark_steps = 'How do you do that?',
  server_remark_wow = 'Wow',
  server_remark_hum = 'Now I hum it all day',
  server_remark_teach = 'Teach me, please',
  server_remark_end = 'Encore!',
})
