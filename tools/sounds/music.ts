/*
 * Composes three pieces, each built only when its function in the exported table is called. Lines
 * of text become timed notes, instruments turn these into samples, and the samples are added into
 * one loop, where what runs past the end lands at the beginning. The echo comes after all notes,
 * and levelling last, since the echo changes how loud the whole is. Seeded noise varies the
 * playing, so a piece comes out the same each time.
 */
import { bell, drum, flute, pitchOf, string, strings } from './instruments.ts'
import { filtered, lay, levelled, type Loop, room, silence } from './loop.ts'
import { noise } from './noise.ts'

/** Quiet pieces that may go around for a whole evening. All last 48 seconds. */

const seconds = 48
const loudness = 0.11

interface Note {
  at: number
  length: number
  pitch: number
}

/** Reads notes such as "a4.2 r.1 d5.3": name, octave, and length in steps; "r" is a rest. */
function notes(line: string, step: number, from = 0): Note[] {
  let at = from
  return line
    .split(/[\s|]+/)
    .filter(Boolean)
    .flatMap((text) => {
      // With a step of 0.25 seconds, "a4.2" lasts 0.5; without a number a note lasts one step. A
      // rest moves the time on but gives no note.
      const [name = '', steps] = text.split('.')
      const note = { at, length: Number(steps ?? 1) * step, pitch: name === 'r' ? 0 : pitchOf(name) }
      at += note.length
      return name === 'r' ? [] : [note]
    })
}

/** Nobody plays quite in time, nor every note alike. */
function player(seed: number, late = 0.012) {
  const next = noise(seed)
  // The noise runs from -1 to 1, so by default a note comes 0 to 24 ms late, never early, and its
  // level varies by up to 18%. Each call draws two values: a note put in changes the playing of
  // those laid after it.
  return (loop: Loop, at: number, voice: Float64Array, level: number) =>
    lay(loop, at + late * (1 + next()), voice, level * (1 + 0.18 * next()))
}

/** A dance on the market square: lute, flute and a frame drum. */
function town(): Loop {
  const loop = silence(seconds)
  const play = player(3)
  const step = 0.25
  const bar = 6 * step
  const first =
    'a4.2 d5.2 e5.2 | f5.3 e5.1 d5.2 | e5.2 c5.2 g4.2 | c5.4 d5.2 | a4.2 d5.2 e5.2 | f5.2 g5.2 a5.2 | g5.2 e5.2 c5.2 | d5.6'
  const second =
    'a5.3 g5.1 f5.2 | g5.3 f5.1 e5.2 | f5.2 e5.2 d5.2 | e5.4 c5.2 | a5.3 g5.1 f5.2 | g5.2 e5.2 c5.2 | c5.2 e5.2 a4.2 | d5.6'
  const chords = {
    Dm: ['d3', 'a3', 'd4', 'f4'],
    C: ['c3', 'g3', 'c4', 'e4'],
    F: ['f2', 'a3', 'c4', 'f4'],
    Am: ['a2', 'a3', 'c4', 'e4'],
  }
  const firstChords = ['Dm', 'Dm', 'C', 'C', 'Dm', 'F', 'C', 'Dm'] as const
  const secondChords = ['F', 'C', 'Dm', 'Am', 'F', 'C', 'Am', 'Dm'] as const

  const parts = [
    { line: first, lute: 0.5, flute: 0 },
    { line: first, lute: 0.3, flute: 0.16 },
    { line: second, lute: 0, flute: 0.2 },
    { line: second, lute: 0.45, flute: 0.1 },
  ]
  // Eight bars of 1.5 seconds make a part 12 seconds long, and four parts fill the loop. A level
  // of 0 leaves the instrument out.
  parts.forEach((part, index) => {
    for (const note of notes(part.line, step, index * 8 * bar)) {
      if (part.lute) play(loop, note.at, string(note.pitch, 1.1), part.lute)
      if (part.flute) play(loop, note.at, flute(note.pitch, note.length * 0.92), part.flute)
    }
  })
  const strum = [...firstChords, ...firstChords, ...secondChords, ...secondChords]
  strum.forEach((name, index) => {
    const [bass = '', ...upper] = chords[name]
    play(loop, index * bar, string(pitchOf(bass), 1.6), 0.42)
    for (const beat of [2, 4])
      upper.forEach((note, finger) =>
        play(loop, index * bar + beat * step + finger * 0.018, string(pitchOf(note), 0.7), 0.13),
      )
    for (const [beat, level] of [
      [0, 0.34],
      [3, 0.12],
      [5, 0.1],
    ] as const)
      play(loop, index * bar + beat * step, drum(), level)
  })
  return levelled(filtered(loop, room(1.1, 0.2)), loudness)
}

/** Reading by lamplight: a harp, and strings behind the shelves. */
function study(): Loop {
  const loop = silence(seconds)
  const play = player(5, 0.02)
  const bars = [
    'a2 e3 b3 c4 e4 c4 b3 e3',
    'f2 c3 a3 c4 e4 c4 a3 c3',
    'c3 g3 d4 e4 g4 e4 d4 g3',
    'g2 d3 b3 d4 g4 d4 b3 d3',
    'a2 e3 b3 c4 e4 c4 b3 e3',
    'e2 b2 g3 b3 e4 b3 g3 b2',
    'f2 c3 a3 c4 g4 c4 a3 c3',
    'g2 d3 a3 b3 d4 b3 a3 d3',
    'c3 g3 d4 e4 g4 e4 d4 g3',
    'a2 e3 b3 c4 e4 c4 b3 e3',
    'd3 a3 c4 f4 a4 f4 c4 a3',
    'e2 b2 g3 d4 e4 d4 g3 b2',
  ]
  bars.forEach((bar, index) => {
    const harp = notes(bar, 0.5, index * 4)
    harp.forEach(({ at, pitch }, place) => play(loop, at, string(pitch, 3.2), place === 0 ? 0.42 : 0.26))
    const [root, fifth] = harp
    // The strings start 0.8 seconds ahead of the bar and last 6, so they reach 1.2 seconds into
    // the next. In the first bar that start is -0.8, which wraps around to 47.2.
    for (const note of [root, fifth])
      if (note) lay(loop, index * 4 - 0.8, strings(note.pitch * (note === root ? 2 : 1), 6), 0.07)
  })
  const melody = 'r.16 g5.5 e5.3 d5.8 r.16 c5.4 e5.4 b4.8 r.16 a5.5 f5.3 e5.8'
  for (const { at, length, pitch } of notes(melody, 0.5)) lay(loop, at, flute(pitch, length * 0.9), 0.045)
  return levelled(filtered(loop, room(2.4, 0.32)), loudness * 0.85)
}

/** Something old sleeps here: a deep drone, and bells that nobody rings. */
function mystery(): Loop {
  const loop = silence(seconds)
  // Each tone lasts 8 seconds and the next begins after 4. Their sine-squared swells add up to
  // one, so the drone has no gap.
  for (let at = 0; at < seconds; at += 4)
    for (const [note, level] of [
      ['d2', 0.2],
      ['a2', 0.14],
    ] as const)
      lay(loop, at, strings(pitchOf(note), 8), level)
  const swells = ['d3 f3 a3', 'eb3 g3 bb3', 'd3 f3 a3', 'c3 eb3 g3', 'bb2 d3 f3', 'a2 d3 e3']
  swells.forEach((chord, index) => {
    // A step of 0 puts all notes of the line at the same time, which makes it a chord.
    for (const { pitch } of notes(chord, 0)) lay(loop, index * 8, strings(pitch, 9.5), 0.13)
  })
  const bells = 'r.3 d5.5 a4.4 r.3 bb4.6 eb5.5 r.5 f5.3 e5.6 r.6 a4.4 d5.7 c5.5 r.4 g4.6 a4.8 r.8 eb5.4 d5.4'
  const play = player(9, 0.1)
  // Lengths only space the bells out: each rings for 4.4 seconds, whatever its note says.
  for (const { at, pitch } of notes(bells, 0.5)) play(loop, at, bell(pitch, 1.1), 0.13)
  return levelled(filtered(loop, room(3.6, 0.5)), loudness * 0.85)
}

export const music = { 'town-loop': town, 'study-loop': study, 'mystery-loop': mystery }
