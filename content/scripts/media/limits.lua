-- How many photos a player's album holds, which goes out in one message, and how many recordings he may share at a time, for
-- the server too.
GlobalConfig.Tune { ALBUM_PHOTOS_MAX = 100, SHARED_SONGS_MAX = 20, SHARED_DANCES_MAX = 20 }
