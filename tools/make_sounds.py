#!/usr/bin/env python3
"""Plays the game's effects on a few wooden and metal bars and writes them as WAV files.

Usage: tools/make_sounds.py FOLDER [NAME...]
"""
import array
import math
import pathlib
import random
import sys
import wave

RATE = 22050

# Notes of one pentatonic scale, so that effects which ring together sound together.
C, D, E, G, A = (523.25 * 2 ** (half / 12) for half in (0, 2, 4, 7, 9))


def bar(pitch, length, partials, knock):
    """A struck bar: each partial is (times the pitch, loudness, share of the length); the knock is the mallet's noise."""
    noise = random.Random(pitch)
    samples = [0.0] * int(RATE * length * 3)
    for ratio, loudness, share in partials:
        if pitch * ratio > RATE * 0.45:
            continue
        step, fade = 2 * math.pi * pitch * ratio / RATE, math.exp(-1 / (RATE * length * share))
        for i in range(len(samples)):
            samples[i] += loudness * math.sin(step * i)
            loudness *= fade
    soft = 0.0
    for i in range(int(RATE * 0.02)):
        soft += 0.35 * (noise.uniform(-1, 1) - soft)
        samples[i] += knock * soft * math.exp(-i / (RATE * 0.004))
    return samples


def wood(pitch, length=0.16, knock=0.5):
    return bar(pitch, length, ((1, 1, 1), (3.93, 0.4, 0.3), (9.2, 0.15, 0.12)), 1.5 * knock)


def coin(pitch, length=0.12):
    return bar(pitch * 3, length, ((1, 0.6, 1), (1.52, 0.35, 0.7), (2.31, 0.15, 0.4)), 0.15)


def thump(pitch, length=0.09, knock=0.9):
    """A low knock whose pitch falls, like a stamp on a plank."""
    samples, phase = [], 0.0
    for i in range(int(RATE * length * 4)):
        time = i / RATE
        phase += 2 * math.pi * pitch * (1 + 1.2 * math.exp(-time / 0.012)) / RATE
        samples.append(1.3 * math.sin(phase) * math.exp(-time / length))
    for i, sample in enumerate(bar(pitch * 2.4, length / 2, ((1, 0.5, 1), (2.7, 0.4, 0.6)), 2 * knock)):
        if i < len(samples):
            samples[i] += sample
    return samples


def rustle(length, dark, bright):
    """Noise that swells and fades while its colour moves from dark to bright (0 to 1)."""
    noise, samples, soft, low = random.Random(length), [], 0.0, 0.0
    count = int(RATE * length)
    for i in range(count):
        t = i / count
        soft += (dark + (bright - dark) * t) * (noise.uniform(-1, 1) - soft)
        low += 0.03 * (soft - low)
        samples.append(4 * (soft - low) * math.sin(math.pi * t) ** 2)
    return samples


# Each effect is its loudness and its strokes: (when in seconds, how loud, what).
EFFECTS = {
    "button_click": (0.30, lambda: [(0, 1, wood(G, 0.035, 0.8)), (0.012, 0.5, wood(C / 2, 0.03, 0.3))]),
    "land_claimed": (0.55, lambda: [(0, 1, thump(170)), (0.05, 0.35, wood(G / 2, 0.1)), (0.11, 0.4, wood(C, 0.14))]),
    "building_finished": (0.50, lambda: [
        (0, 0.7, thump(185, 0.05)), (0.13, 0.8, thump(205, 0.05)), (0.27, 0.7, wood(C)), (0.27, 0.6, wood(E)),
        (0.37, 0.9, wood(G, 0.22))]),
    "building_upgraded": (0.45, lambda: [(0, 0.8, wood(E, 0.1)), (0.07, 0.9, wood(G, 0.12)), (0.14, 1, wood(C * 2, 0.2))]),
    "building_destroy": (0.55, lambda: [
        (0, 1, thump(150, 0.09)), (0, 0.9, rustle(0.45, 0.5, 0.05)), (0.08, 0.5, wood(D / 2, 0.05, 1)),
        (0.15, 0.5, wood(A / 4, 0.06, 1)), (0.24, 0.4, wood(C / 2, 0.05, 1)), (0.33, 0.25, wood(G / 4, 0.06, 1))]),
    "building_tier_reached": (0.55, lambda: [
        (0.09 * i, 0.7 + 0.06 * i, wood(note, 0.16 + 0.03 * i)) for i, note in enumerate((C, E, G, A, C * 2))]
        + [(0.45, 0.6, wood(E * 2, 0.3)), (0.45, 0.25, coin(G, 0.3))]),
    "collect_reward": (0.45, lambda: [(0, 0.5, wood(G, 0.1)), (0.02, 0.6, coin(E)), (0.08, 0.7, coin(G)), (0.13, 0.5, coin(A)),
                                      (0.20, 0.8, coin(C * 2, 0.2))]),
    "gem_added": (0.28, lambda: [(0, 0.7, coin(A, 0.07)), (0, 0.5, wood(C * 2, 0.05, 0.1)), (0.05, 0.6, coin(C * 2, 0.12))]),
    "boost_activated": (0.50, lambda: [
        (0, 0.8, rustle(0.35, 0.05, 0.6)), (0.16, 0.6, wood(C)), (0.22, 0.7, wood(G)), (0.28, 0.9, wood(C * 2, 0.25)),
        (0.28, 0.2, coin(E, 0.3))]),
    "after_reset_jingle": (0.55, lambda: [
        (0.17 * i, 0.8, wood(note, 0.3)) for i, note in enumerate((G / 2, C, E, G, E, A, G))]
        + [(0.17 * i, 0.5, wood(note / 2, 0.35, 0.2)) for i, note in ((1, C), (3, E), (5, D))]
        + [(1.30, 0.9, wood(C * 2, 0.5)), (1.30, 0.7, wood(E, 0.5)), (1.30, 0.6, wood(C / 2, 0.5)), (1.34, 0.25, coin(G, 0.5))]),
    "openchest_open": (0.50, lambda: [
        (0, 0.5, wood(A / 4, 0.04, 1)), (0.06, 0.5, wood(C / 2, 0.04, 1)), (0.12, 0.5, wood(D / 2, 0.04, 1)),
        (0.22, 1, thump(175, 0.08)), (0.24, 0.5, rustle(0.5, 0.1, 0.7)), (0.34, 0.3, coin(G, 0.3)), (0.42, 0.3, coin(C * 2, 0.3))]),
    "openchest_gives_item": (0.40, lambda: [(0, 0.8, rustle(0.22, 0.1, 0.7)), (0.12, 0.8, wood(D, 0.1)), (0.18, 0.9, wood(A, 0.16))]),
    "openchest_item": (0.40, lambda: [(0, 0.7, thump(220, 0.04)), (0.03, 0.9, wood(G, 0.16)), (0.03, 0.3, coin(C, 0.15))]),
    "openchest_rare_item": (0.55, lambda: [
        (0.07 * i, 0.7, wood(note, 0.25)) for i, note in enumerate((C, G, C * 2, E * 2))]
        + [(0.07 * i + 0.21, 0.35, coin(note, 0.4)) for i, note in enumerate((C, E, G, A, C * 2))]),
}


def mix(strokes):
    """The strokes together, in a small wooden room."""
    length = max(int(when * RATE) + len(samples) for when, _, samples in strokes) + int(RATE * 0.1)
    mixed = [0.0] * length
    for when, loudness, samples in strokes:
        for i, sample in enumerate(samples, int(when * RATE)):
            mixed[i] += loudness * sample
    for delay, share in ((0.0113, 0.22), (0.0191, 0.15), (0.0307, 0.10)):
        shift = int(delay * RATE)
        for i in range(length - 1, shift - 1, -1):
            mixed[i] += share * mixed[i - shift]
    return mixed


def write(file, samples, peak):
    loudest = max(map(abs, samples))
    end = max(i for i, sample in enumerate(samples) if abs(sample) > loudest / 500)
    fade = int(RATE * 0.01)
    samples = samples[:end + fade]
    for i in range(fade):
        samples[-1 - i] *= i / fade
    with wave.open(str(file), "wb") as out:
        out.setparams((1, 2, RATE, 0, "NONE", None))
        out.writeframes(array.array("h", (round(sample / loudest * peak * 32767) for sample in samples)).tobytes())


def main():
    folder, names = pathlib.Path(sys.argv[1]), sys.argv[2:] or EFFECTS
    for name in names:
        peak, strokes = EFFECTS[name]
        write(folder / f"{name}.wav", mix(strokes()), peak)


main()
