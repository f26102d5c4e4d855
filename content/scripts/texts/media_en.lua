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
})
