#!/usr/bin/python3
"""Checks the files that build.py made: charts as the game reads them, songs as a player decodes them."""
import importlib
import json
import math
import os
import re
import subprocess
import sys

import numpy as np

HERE = os.path.dirname(os.path.abspath(__file__))
sys.path.insert(0, HERE)
from kit.chart import APART, CLEAR, REACH                     # noqa: E402
from kit.synth import SR                                # noqa: E402

LANE = {'6': 0, '1': 1, '4': 2, '5': 3}
LONGEST_REST = 5.5  # maximum seconds without a note, outside show times
RHYTHMS = 8  # minimum of different bars in a hard chart
SLACK = .84  # minimum notes a bar in a hard chart's choruses, as a fraction of those in its verses


def read_bms(text):
    """Returns (taps, holds) by the game's rules: (lane, line, number) and (lane, start, end, number)."""
    taps, marks, holds = [], {}, []
    for piece in text.split('\n'):
        m = re.match(r'#(\d+):(\S+)', piece)
        if not m:
            continue
        n, cells = int(m[1]), re.findall('..', m[2])
        for i, c in enumerate(cells):
            line, v = n // 100 * 32 + i * (32 // len(cells)), int(c, 16)
            if v and n % 100 // 10 == 1:
                taps.append((LANE[str(n % 10)], line, v))
            elif v and n % 100 // 10 == 5:
                marks.setdefault(LANE[str(n % 10)], []).append((line, v))
    for lane, row in marks.items():
        assert len(row) % 2 == 0, 'a hold without an end'
        holds += [(lane, a[0], b[0], b[1]) for a, b in zip(row[::2], row[1::2])]
    return sorted(taps, key=lambda t: t[1]), sorted(holds, key=lambda h: h[1])


def read_osu(text):
    beat = float(re.search(r'\[TimingPoints\]\n[^,]*,([^,]*)', text)[1])
    speed = float(re.search(r'SliderMultiplier:(.*)', text)[1])
    line = lambda t: int(int(t) * 8 / beat + .5)
    notes, shows = [], []
    for row in text.split('[HitObjects]\n')[1].split('\n'):
        f = row.split(',')
        if len(f) < 4:
            continue
        if int(f[3]) & 2:
            path = [tuple(map(int, p.split(':'))) for p in f[5].split('|')[1::2]] if int(f[6]) < 2 else None
            notes.append((line(f[2]), line(f[2]) + int(float(f[7]) * int(f[6]) / speed * 8 / 100 + .5), (int(f[0]), int(f[1])), path, int(f[2])))
        elif int(f[3]) & 8:
            shows.append((line(f[2]), line(f[5])))
        else:
            notes.append((line(f[2]), line(f[2]), (int(f[0]), int(f[1])), None, int(f[2])))
    return notes, shows


def read_steps(data):
    def fields(b):
        i = 0
        while i < len(b):
            def number():
                nonlocal i
                v = k = 0
                while True:
                    v |= (b[i] & 127) << k
                    k, i = k + 7, i + 1
                    if b[i - 1] < 128:
                        return v
            tag = number()
            v = number()
            if tag & 7 == 2:
                v, i = b[i:i + v], i + v
            yield tag >> 3, v
    return [dict(fields(row)) for _, row in fields(data[4:])]


def hands(events, sec, name, same=.15):
    """Yields faults where a hand has too little time between notes. `events` are (hand, start, end, lane)."""
    for hand in (0, 1):
        mine = sorted((e for e in events if e[0] == hand), key=lambda e: e[1])
        for a, b in zip(mine, mine[1:]):
            gap = (b[1] - a[2]) * sec
            need = same if a[2] == a[1] else .1
            if gap < need - 1e-6:
                yield f'{name}: hand {hand} has {gap * 1000:.0f} ms from line {a[1]} to {b[1]}'


def runs(notes, name):
    """Yields notes of one key that are closer than REACH; `notes` are (key, line).

    A press takes the oldest note of its key within reach, so one missed note would cost the next one, too."""
    last = {}
    for key, line in sorted(notes, key=lambda n: n[1]):
        if line - last.get(key, -REACH) < REACH:
            yield f'{name}: key {key} again after {line - last[key]} lines, at {line}'
        last[key] = line


def course(spans, free, s, name):
    """Yields pauses longer than LONGEST_REST, and hard charts that repeat the same few bars.

    `spans` are (first line, last line) of each note, `free` those of each show time."""
    sec, end = 7.5 / s.bpm, 32
    for a, b in sorted(spans + free) + [(s.bars * 32, 0)]:
        if (a - end) * sec > LONGEST_REST:
            yield f'{name}: nothing to do for {(a - end) * sec:.1f} s from line {end}'
        end = max(end, b)
    bars = {}
    for a, _ in spans:
        bars.setdefault(a // 32, set()).add(a % 32)
    if name.endswith('3') and len({tuple(sorted(b)) for b in bars.values()}) < RHYTHMS:
        yield f'{name}: the same few bars all the time'


def climax(lines, s, name):
    """Yields a fault if the choruses have clearly fewer notes to a bar than the verses (see SLACK)."""
    def busy(*parts):
        bars = {bar for bar in range(s.bars) if max((start, part) for part, start in s.at.items() if start <= bar)[1] in parts}
        return sum(line // 32 in bars for line in lines) / len(bars)
    calm, loud = busy('verse', 'verse2'), busy('chorus', 'finale', 'last')
    if loud < SLACK * calm:
        yield f'{name}: {calm:.1f} notes a bar in the verse, {loud:.1f} in the chorus'


def charts(s):
    onsets = sorted({e.line for t in s.tracks.values() for e in t.events})
    exact = {l: round(s.time(l) * SR) / SR for l in onsets}
    sec, faults, counts = 7.5 / s.bpm, [], {}

    def on_beat(line, name, when=None):
        if line not in exact:
            faults.append(f'{name}: nothing sounds at line {line}')
        elif abs((line + 1) * sec - exact[line]) > .002 or when is not None and abs(when / 1000 + sec - exact[line]) > .002:
            faults.append(f'{name}: line {line} is off its onset')

    show, outro = s.at['show'] * 32, s.at['outro'] * 32
    for d in (1, 2, 3):
        name = f'{s.name} falling {d}'
        taps, holds = read_bms(open(f'{HERE}/charts/Vos/{s.id}-{d}.txt').read())
        for l, line, _ in taps:
            on_beat(line, name)
        ev = [(l // 2, line, line, l) for l, line, _ in taps]
        for l, a, b, v in holds:
            before = [h for h in holds if h[3] == v and h[2] == a and h[1] < a]
            on_beat(a + bool(before), name)  # a slide turns one line early, as holds end
            if before and before[0][0] // 2 == l // 2:                  # the same thumb slides on
                ev.remove((l // 2, before[0][1], a, before[0][0]))
                a = before[0][1]
            ev.append((l // 2, a, b, l))
        faults += hands([e for e in ev], sec, name, .2)
        faults += runs([(l, line) for l, line, _ in taps] + [(l, a) for l, a, _, _ in holds], name)
        faults += course([(a, b) for _, a, b, _ in ev], [], s, name)
        if d == 3:
            faults += climax([a for _, a, _, _ in ev], s, name)
        counts['falling', d] = len(taps) + len(holds)
        name = f'{s.name} drum {d}'
        taps, holds = read_bms(open(f'{HERE}/charts/Taigu/{s.id}-{d}.txt').read())
        rolls = [h for h in holds if h[3] == 7]
        if len(rolls) != 2:
            faults.append(f'{name}: {len(rolls)} rolls')
        allof = sorted([(line, line, v) for _, line, v in taps] + [h[1:] for h in holds])
        for a, b, v in allof:
            on_beat(a, name)
            if v == 4 or any(0 < (a - r[2]) * sec < 9.5 for r in rolls):
                faults.append(f'{name}: line {a} cannot be played')
        faults += runs([(v & 3, a) for a, _, v in allof], name)
        faults += course([(a, b) for a, b, _ in allof], [(a, b + 10.5 / sec) for _, a, b, _ in rolls], s, name)
        for x, y in zip(allof, allof[1:]):
            if x[2] == 3 and y[0] - x[0] < CLEAR:
                faults.append(f'{name}: the first hand of the stroke at {x[0]} hits the next one')
            if (y[0] - x[1]) * sec < .14:
                faults.append(f'{name}: {(y[0] - x[1]) * sec * 1000:.0f} ms from line {x[0]} to {y[0]}')
        counts['drum', d] = len(allof)
        name = f'{s.name} bubbles {d}'
        notes, shows = read_osu(open(f'{HERE}/charts/Bubble/{s.id}-{d}.txt').read())
        if [a for a, _ in shows] != [show, outro]:
            faults.append(f'{name}: shows at {shows}')
        faults += course([n[:2] for n in notes], shows, s, name)
        for i, (a, b, p, path, ms) in enumerate(notes):
            on_beat(a, name, ms)
            points = [(x * 1.875, y * 1.56) for x, y in [p] + (path or [])]
            if any(math.dist(q, r) < APART - 2 for q, r in zip(points, points[1:])):
                faults.append(f'{name}: the slide at {a} has points that one touch reaches')
            if any(x <= a < y for x, y in shows) or not (40 <= p[0] <= 472 and 40 <= p[1] <= 344):
                faults.append(f'{name}: line {a} lies badly')
            for c, _, q, path2, _ in notes[i + 1:i + 9]:
                if c - a <= 8 and math.dist((p[0] * 1.875, p[1] * 1.56), (q[0] * 1.875, q[1] * 1.56)) < 95:
                    faults.append(f'{name}: bubbles at {a} and {c} cover each other')
        counts['bubbles', d] = len(notes)
        name = f'{s.name} classic {d}'
        steps = read_steps(open(f'{HERE}/charts/Classic/{s.id}-{d}.bytes', 'rb').read())
        start, number, place = 0, 1, 0
        for st in steps:
            if st[2] != number:
                start, number, place = start + 3 + 2 * place, st[2], 0
            place += 1
            line = 64 * place + 32 + 32 * start + 24                # the match first waits METER - 1 beats
            on_beat(line, name)
            keys = st[3].decode().split('|')
            if not all(k in '123' for k in keys) or len(keys) > 12 or len(keys) / (32 * sec) > 4.6:
                faults.append(f'{name}: step {st[1]} asks too much')
        counts['classic', d] = sum(len(st[3].decode().split('|')) for st in steps)
    for mode in ('falling', 'drum', 'bubbles', 'classic'):
        a, b, c = (counts[mode, d] for d in (1, 2, 3))
        if not a * 1.1 < b * 1.0001 or not b * 1.08 < c:
            faults.append(f'{s.name} {mode}: {a}, {b}, {c} notes do not rise')
    if s.lyrics:
        words = sum(len(n) for _, n in s.lyrics)
        text = open(f'{HERE}/charts/Sing/{s.id}-lrc.txt').read()
        told = sum(w.count('-') + 1 for w in re.findall(r'\[(?!ti:|ar:|\d+:)([^\]]+)\]', text))
        cells = sum(len([c for c in re.findall('..', r) if c != '00']) * (.5 if ch[0] == '5' else 1)
                    for ch, r in re.findall(r'#\d\d\d(\d\d):(\S+)', open(f'{HERE}/charts/Sing/{s.id}.txt').read()))
        if not words == told == cells:
            faults.append(f'{s.name}: {words} notes, {told} syllables, {cells} bars')
    return counts, faults


def levels():
    """Yields songs whose levels do not rise from easy to hard."""
    for song in json.load(open(f'{HERE}/index.json'))['songs']:
        for mode, (easy, normal, hard) in song['levels'].items():
            if not 1 <= easy < normal < hard <= 10:
                yield f'{song["name"]} {mode}: levels {easy}, {normal}, {hard}'


def lesson():
    """Returns a fault unless the lesson has as many notes of each kind as the game's guide counts."""
    text = lambda mode: open(f'{HERE}/charts/{mode}/30000-1.txt').read()
    taps, holds = read_bms(text('Vos'))
    drums, held = read_bms(text('Taigu'))
    bubbles, _ = read_osu(text('Bubble'))
    kinds = [len(taps), sum(b - a == 1 for _, a, b, _ in holds), sum(b - a > 1 for _, a, b, _ in holds), len(drums), len(held),
             sum(a == b for a, b, *_ in bubbles), sum(a < b and not p for a, b, _, p, _ in bubbles), sum(bool(p) for *_, p, _ in bubbles),
             len(read_steps(open(f'{HERE}/charts/Classic/30000-1.bytes', 'rb').read()))]
    return [] if kinds == [3, 6, 2, 3, 4, 3, 2, 2, 4] else [f'lesson: {kinds}']


def decode(path):
    raw = subprocess.run(['ffmpeg', '-loglevel', 'error', '-i', path, '-f', 'f32le', '-ac', '2', '-ar', str(SR), '-'], capture_output=True).stdout
    return np.frombuffer(raw, '<f4').reshape(-1, 2)


def measure(path):
    text = subprocess.run(['ffmpeg', '-hide_banner', '-nostats', '-i', path, '-af', 'ebur128=peak=true:dualmono=true', '-f', 'null', '-'],
                          capture_output=True, text=True).stderr
    return float(re.findall(r'I:\s+(-?[\d.]+) LUFS', text)[-1]), float(re.findall(r'Peak:\s+(-?[\d.]+) dBFS', text)[-1])


def timing(s, x):
    """Returns the delay of each loud drum in the decoded file against the score, in milliseconds."""
    hit = np.diff(x.mean(1), 2, prepend=0, append=0)[:len(x)]       # keeps only treble
    late = []
    for line in sorted({e.line for t in ('snare', 'clap', 'tek', 'rim', 'kick') if t in s.tracks for e in s.tracks[t].events if e.vel > .7}):
        i = int(round(s.time(line) * SR))
        w = hit[i - 882:i + 882] ** 2                               # 20 ms to each side
        if len(w) < 1764:
            continue
        level = np.convolve(w, np.ones(44) / 44, 'same')
        before = level[300:800].max()
        up = np.flatnonzero(level[700:] > max(4 * before, .1 * level[800:1300].max()))
        if len(up) and level[800:1300].max() > 12 * before:
            late.append((700 + up[0] + 22 - 882) / SR * 1000)
    return late


def main():
    sys.path.insert(0, HERE)
    from build import SONGS
    bad = 0
    for name in [n for n in SONGS if n in sys.argv] or SONGS:
        s = importlib.import_module('scores.' + name).make()
        counts, faults = charts(s)
        # The lead has wider limits: guide.py sets its loudness, and the game always plays it through a mixer.
        for part, leeway, ceiling in [] if 'charts' in sys.argv else (('', 1, -1), ('-inst', 1, -1), ('-lead', 2, .5)):
            path = f'{HERE}/music/{s.id}{part}.mp3'
            lufs, top = measure(path)
            if abs(lufs + 14) > leeway or top > ceiling:
                faults.append(f'{s.name}{part}: {lufs} LUFS, peak {top} dB')
            if not part:
                x = decode(path)
                late = timing(s, x)
                first = np.flatnonzero(np.abs(x).max(1) > .01)[0] / SR * 1000 - s.time(0) * 1000
                if not late or abs(np.median(late)) > 2:
                    faults.append(f'{s.name}: drums lie {np.median(late) if late else 0:.1f} ms off')
                side = np.std(x[:, 0] - x[:, 1]) / np.std(x.sum(1))
                print(f'{s.id} {s.name}: {lufs} LUFS, peak {top} dB, width {side:.2f}, first sound {first:+.1f} ms, {len(late)} drums {np.median(late):+.2f} ms')
        print('   notes', ', '.join(f'{m} {"/".join(str(counts[m, d]) for d in (1, 2, 3))}' for m in ('falling', 'drum', 'bubbles', 'classic')))
        for f in faults[:12]:
            print('   FAULT', f)
        bad += len(faults)
    for f in lesson() + list(levels()):
        print('   FAULT', f)
        bad += 1
    size = sum(os.path.getsize(os.path.join(d, f)) for d, _, fs in os.walk(HERE) for f in fs) / 1e6
    print(f'{size:.1f} MB, {bad} faults')
    return bad


if __name__ == '__main__':
    sys.exit(bool(main()))
