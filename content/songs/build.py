#!/usr/bin/python3
"""Builds songs and sounds: build.py [songs] [loops] [effects] [charts] [check] [name ...] [--look folder]

Without steps it runs all of them. A song's name (paper_boats) limits songs, charts and checks to that song.
`--look` also draws a picture of each song that is built.
"""
import importlib
import json
import math
import os
import re
import subprocess
import sys
from concurrent.futures import ProcessPoolExecutor

import numpy as np

HERE = os.path.dirname(os.path.abspath(__file__))
SOUNDS = os.path.join(os.path.dirname(HERE), 'sounds')
sys.path[:0] = [HERE, SOUNDS]
import effects as sounds                                # noqa: E402
import guide                                            # noqa: E402
import loops                                            # noqa: E402
from kit import chart, mix                              # noqa: E402
from kit.synth import SR                                # noqa: E402

SONGS = ['paper_boats', 'glass_harbour', 'last_tram_home', 'spice_and_thunder',
         'kites_on_the_roof', 'nine_bells_running', 'copper_sun', 'crooked_parasol']

# Tune that also becomes the lessons' loop: a lesson stops at every note, so its music must not end.
LESSON = 'lanterns_at_six'


def encode(x, path, kbit=128):
    """Writes an MP3. Its header holds the encoder's delay, so that players can start at the exact sample."""
    os.makedirs(os.path.dirname(path), exist_ok=True)
    channels = 1 if x.ndim == 1 else 2
    subprocess.run(['ffmpeg', '-loglevel', 'error', '-y', '-f', 'f32le', '-ar', str(SR), '-ac', str(channels), '-i', '-',
                    '-c:a', 'libmp3lame', '-b:a', f'{kbit}k', '-compression_level', '0', '-map_metadata', '-1',
                    '-id3v2_version', '0', '-fflags', '+bitexact', path], input=x.astype('<f4').tobytes(), check=True)


def song(name, look=None):
    s = importlib.import_module('scores.' + name).make()
    backing, lead = s.render()
    full = mix.master(backing + lead)
    sung = bool(s.lyrics)
    encode(full, f'{HERE}/music/{s.id}.mp3')
    encode(mix.master(backing), f'{HERE}/music/{s.id}-inst.mp3', 128 if sung else 80)
    alone = mix.master(np.column_stack([lead.mean(1)] * 2), shape=False)
    encode(alone[:, 0], f'{HERE}/music/{s.id}-lead.mp3', 48 if sung else 32)
    gap = np.round((mix.spectrum(backing + lead) - mix.target())[2::3], 1)
    line = f'{s.id} {s.name}: before the master lead {mix.loudness(lead):.1f} backing {mix.loudness(backing):.1f} LUFS, off balance {gap}'
    if look:
        from kit import picture
        picture.song(s, full, f'{look}/{name}.png')
    return line


def loop(name):
    """Renders a tune of loops.py. LESSON also becomes 100.mp3, a loop whose end rings on in its start."""
    s = getattr(loops, name)()
    a, b = (int(round(s.time(l) * SR)) for l in (0, s.bars * 32))
    x = s.render()[0]
    if name == 'procession':
        return encode(mix.master(x[a:], -16), f'{SOUNDS}/{s.id}.mp3', 96)
    encode(mix.master(x[a:]), f'{HERE}/music/{s.id}.mp3')
    if name == LESSON:
        x[a:a + len(x) - b] += x[b:]
        encode(mix.master(np.vstack([x[a:b]] * 2))[b - a:], f'{HERE}/music/100.mp3')


def effect(id):
    level, make = next((r[2], r[4]) for r in sounds.rows() if r[0] == id)
    x = sounds.finish(make(), level)
    narrow = np.std(x[:, 0] - x[:, 1]) < .05 * np.std(x)
    encode(x.mean(1) if narrow else x, f'{SOUNDS}/{id}.mp3', 64 if narrow else 112)


def write(path, data):
    os.makedirs(os.path.dirname(f'{HERE}/{path}'), exist_ok=True)
    with open(f'{HERE}/{path}', 'wb') as f:
        f.write(data if isinstance(data, bytes) else data.encode())


def charts(name):
    s = importlib.import_module('scores.' + name).make()
    for d in (1, 2, 3):
        write(f'charts/Vos/{s.id}-{d}.txt', chart.falling_text(s, d))
        write(f'charts/Taigu/{s.id}-{d}.txt', chart.drum_text(s, d))
        write(f'charts/Bubble/{s.id}-{d}.txt', chart.bubble_text(s, d))
        write(f'charts/Classic/{s.id}-{d}.bytes', chart.classic_bytes(s, d))
    if s.lyrics:
        write(f'charts/Sing/{s.id}.txt', chart.karaoke_text(s))
        write(f'charts/Sing/{s.id}-lrc.txt', chart.lyric_text(s))


def index():
    """Writes index.json: the data of songs, tunes and effects for the game's tables."""
    rows = []
    for name in SONGS:
        s = importlib.import_module('scores.' + name).make()
        best = s.at.get('chorus')
        levels = {'classic': chart.rising(chart.row_level(chart.classic(s, d), s) for d in (1, 2, 3))}
        for mode, make in (('falling', chart.falling), ('drum', chart.drum), ('bubbles', chart.bubble)):
            levels[mode] = chart.rising(chart.level(make(s, d)[-1], s) for d in (1, 2, 3))
        rows.append({'id': s.id, 'name': s.name, 'artist': s.artist, 'source': f'scores/{name}.py', 'bpm': s.bpm, 'meter': chart.METER,
                     'offset': round(s.time(0), 4), 'seconds': math.ceil(s.seconds), 'preview': [int(s.time(best * 32)), int(s.time(best * 32)) + 15],
                     'karaoke': bool(s.lyrics), 'levels': levels,
                     'sections': {t: round(s.time(b * 32), 3) for t, b, _ in s.sections}})
    back = [getattr(loops, n)() for n in ('lanterns_at_six', 'try_it_on')]
    data = {'untrimmed_delay': round(1105 / SR, 5), 'songs': rows, 'lesson': {'id': 30000, 'music': 'music/100.mp3'},
            'background': [{'id': s.id, 'name': s.name, 'for': s.artist.lower(), 'bpm': s.bpm, 'seconds': round(s.bars * 240 / s.bpm, 3)} for s in back],
            'effects': [{'id': r[0], 'name': r[1], 'when': r[3]} for r in sounds.rows()]
            + [{'id': 2024, 'name': 'procession', 'when': 'a wedding'}]}
    text = json.dumps(data, indent=1, ensure_ascii=False)
    text = re.sub(r'\[\s+([^\[\]{}]*?)\s+\]', lambda m: '[' + re.sub(r'\s+', ' ', m[1]) + ']', text)
    text = re.sub(r'\{\s+("(?:id|intro|classic)"[^{}]*?)\s+\}', lambda m: '{' + re.sub(r'\s+', ' ', m[1]) + '}', text)
    write('index.json', text + '\n')


def main():
    words = sys.argv[1:]
    look = words.pop(words.index('--look') + 1) if '--look' in words else None
    names = [w for w in words if w in SONGS] or SONGS
    steps = [w for w in words if w in ('songs', 'loops', 'effects', 'charts', 'check')] or ['songs', 'loops', 'effects', 'charts', 'check']
    if 'songs' in steps:
        with ProcessPoolExecutor() as pool:
            for line in pool.map(song, names, [look] * len(names)):
                print(line, flush=True)
    if 'loops' in steps:
        with ProcessPoolExecutor() as pool:
            list(pool.map(loop, ['lanterns_at_six', 'try_it_on', 'procession']))
    if 'effects' in steps:
        with ProcessPoolExecutor() as pool:
            list(pool.map(effect, [r[0] for r in sounds.rows()]))
    if 'charts' in steps:
        for name in names:
            charts(name)
        for path, data in chart.lesson():
            for d in (1, 2, 3):
                write('charts/' + path.format(d), data)
    if 'songs' in steps:  # new lead tracks only, since each run compresses the track again
        for name in names:
            guide.shape(importlib.import_module('scores.' + name).make().id)
    index()
    if 'check' in steps:
        sys.exit(subprocess.run([sys.executable, f'{HERE}/check.py'] + [w for w in words if w in SONGS]).returncode)


if __name__ == '__main__':
    main()
