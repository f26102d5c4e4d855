/*
 * Registers the fields and methods that dance and karaoke songs share, by name.
 */
#include "client/model/songs/song_data.hpp"

RECORD(SongData);
FIELDS(SongData, mID, mBPM, mTime, mName, mArtist, mType, mSort, misopen, previewstart, previewend);
METHODS(SongData, ID, BPM, SetBPM, Time, Name, Artist, Type, Sort, IsOpen, PreviewStart, PreviewEnd);
