#!/usr/bin/python3
"""Makes each lead track as loud as its karaoke notes ask for: guide.py [id ...]

The game derives a singer's lane from the loudness of the voice. Inhabitants sing with the lead track, so it
must reach the lane of every note. build.py runs this on the songs that it has made.
"""
import glob
import os
import re
import subprocess
import sys

import numpy as np

from kit.synth import SR

HERE = os.path.dirname(os.path.abspath(__file__))
FLOOR, LANE = 10, 60  # MINI_VOLUME in ui/karaoke/controller.tmpl; a fifth of SingController's MAX_VOLUME
LOUDNESS = SR * 0.03  # loudness that the microphone measures for a mean amplitude of 1
# Seconds by which a note's level starts early, since the game's reading covers the time before it.
LEAD_IN = 0.04


def notes(text):
    """Returns (start, end, lane) of each note of a karaoke chart, by time; in seconds."""
    bar = 240 / float(re.search(r'#BPM (\S+)', text)[1])
    found, held = [], {}
    for measure, kind, digit, cells in re.findall(r'#(\d{3})([15])(\d):(\w+)', text):
        for i in range(0, len(cells), 2):
            if cells[i:i + 2] == '00':
                continue
            t, lane = bar * (int(measure) + i / len(cells) + 1 / 32), '3216'.index(digit)
            if kind == '1' or lane in held:
                found.append((held.pop(lane) if kind == '5' else t, t + bar / 16, lane))
            else:
                held[lane] = t
    return sorted(found)


def mean(x, seconds):
    n = int(seconds * SR)
    total = np.cumsum(np.pad(x, (n // 2 + 1, n - n // 2 - 1), mode='edge'))
    return (total[n:] - total[:-n]) / n


def shaped(x, sung):
    level, gain = mean(np.abs(x), 0.09), np.ones(len(x))
    for i, (start, end, lane) in enumerate(sung):
        a, b = int((start - LEAD_IN) * SR), int(end * SR)
        rest = min(b + SR, int((sung[i + 1][0] - LEAD_IN) * SR) if i + 1 < len(sung) else len(x))
        # Aims for the edge of the lane that is nearer to the middle lanes, so that the loudness jumps less.
        nearest = lane + 1 + min(0.5, max(-0.5, 1.5 - lane))
        wanted, usual = (FLOOR + LANE * nearest) / LOUDNESS, max(level[a:b].mean(), 1e-3)
        gain[b:rest] = wanted / usual
        gain[a:b] = wanted / np.maximum(level[a:b], usual / 2)
    return 0.9 * np.tanh(x * mean(gain, 0.02) / 0.9)


def shape(id):
    from build import encode
    path = f'{HERE}/music/{id}-lead.mp3'
    decoded = subprocess.run(['ffmpeg', '-loglevel', 'error', '-i', path, '-f', 'f32le', '-ar', str(SR), '-'],
                             capture_output=True, check=True).stdout
    with open(f'{HERE}/charts/Sing/{id}.txt') as chart:
        encode(shaped(np.frombuffer(decoded, '<f4').astype(float), notes(chart.read())), path, 64)


if __name__ == '__main__':
    for id in sys.argv[1:] or [os.path.basename(path)[:5] for path in glob.glob(f'{HERE}/charts/Sing/*-lrc.txt')]:
        shape(id)
