import { mkdirSync, writeFileSync } from 'node:fs'

/*
 * Draws the application's sound cues sample by sample: `node tools/make-sounds.ts` writes them anew. They are the
 * project's own work and free for any use (CC0).
 */

const rate = 22_050

/** A struck piece of metal: a few partials that don't fit together and die away, high ones first. */
function clink(at: number, pitch: number, loudness: number) {
  const partials = [1, 2.32, 3.87, 5.4, 7.1]
  return (time: number) => {
    const since = time - at
    if (since < 0) return 0
    return partials.reduce(
      (sum, partial, index) =>
        sum +
        (loudness / (index + 1.4)) *
          Math.sin(2 * Math.PI * pitch * partial * since) *
          Math.exp(-since * (14 + 9 * index)),
      0,
    )
  }
}

/** Noise that is the same at every run. */
function noise(seed: number) {
  let state = seed
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return state / 2 ** 30 - 1
  }
}

function paper() {
  const next = noise(7)
  let smooth = 0
  return (time: number) => {
    smooth += (next() - smooth) * (0.25 + 0.5 * time)
    const swish = Math.sin(Math.PI * Math.min(1, time / 0.34)) ** 2
    const crackle = next() > 0.985 ? next() * 0.35 : 0
    return (smooth * 0.8 + crackle) * swish
  }
}

function mix(...voices: ((time: number) => number)[]) {
  return (time: number) => voices.reduce((sum, voice) => sum + voice(time), 0)
}

const cues = {
  coins: { seconds: 0.5, sound: mix(clink(0, 2350, 0.4), clink(0.07, 2840, 0.34), clink(0.15, 2120, 0.26)) },
  loot: {
    seconds: 0.9,
    sound: mix(
      clink(0, 880, 0.3),
      clink(0.09, 1320, 0.3),
      clink(0.2, 1760, 0.3),
      clink(0.3, 2640, 0.2),
      clink(0.36, 2350, 0.16),
    ),
  },
  page: { seconds: 0.38, sound: paper() },
}

function wave(seconds: number, sound: (time: number) => number): Buffer {
  const samples = Math.round(seconds * rate)
  const file = Buffer.alloc(44 + 2 * samples)
  file.write('RIFF', 0)
  file.writeUInt32LE(36 + 2 * samples, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(rate, 24)
  file.writeUInt32LE(rate * 2, 28)
  file.writeUInt16LE(2, 32)
  file.writeUInt16LE(16, 34)
  file.write('data', 36)
  file.writeUInt32LE(2 * samples, 40)
  for (let index = 0; index < samples; index += 1) {
    const ending = Math.min(1, (samples - index) / (0.02 * rate))
    const level = Math.max(-1, Math.min(1, sound(index / rate) * ending))
    file.writeInt16LE(Math.round(level * 32_000), 44 + 2 * index)
  }
  return file
}

const folder = new URL('../public/audio/cc0/', import.meta.url)
mkdirSync(folder, { recursive: true })
for (const [name, { seconds, sound }] of Object.entries(cues))
  writeFileSync(new URL(`${name}.wav`, folder), wave(seconds, sound))
