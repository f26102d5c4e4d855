-- Limits of a player's album, which is sent in one message, and of the recordings that a player shares at a time. The server
-- reads them, too.
GlobalConfig.Tune { ALBUM_PHOTOS_MAX = 100, SHARED_SONGS_MAX = 20, SHARED_DANCES_MAX = 20 }
