import { noise } from './noise.ts'
import { rate } from './wave-file.ts'

/** Each gives one note: its samples, to be laid into a loop. */

const turn = 2 * Math.PI
const semitones: Record<string, number> = { c: 0, d: 2, e: 4, f: 5, g: 7, a: 9, b: 11 }

/** The pitch of a note such as "a4" or "eb3". */
export function pitchOf(note: string): number {
  const [, name = '', shift, octave] = /^([a-g])([b#])?(\d)$/.exec(note) ?? []
  const shifted = shift === undefined ? 0 : shift === '#' ? 1 : -1
  return 440 * 2 ** (((semitones[name] ?? Number.NaN) + shifted - 9) / 12 + Number(octave) - 4)
}

function voice(seconds: number, sound: (time: number) => number): Float64Array {
  return Float64Array.from({ length: Math.round(seconds * rate) }, (_, index) => sound(index / rate))
}

/** The partials of a tone that an instrument has and that fit below the highest frequency. */
function partials(pitch: number, count: number): number[] {
  return Array.from({ length: count }, (_, index) => index + 1).filter((partial) => pitch * partial < rate * 0.45)
}

/** A plucked string of gut; the longer it rings, the more it is a harp. */
export function string(pitch: number, ring: number): Float64Array {
  const heard = partials(pitch, 12).map((partial) => ({
    // Plucked at a fifth of its length, the string lacks every fifth partial.
    loudness: Math.sin((Math.PI * partial) / 5) / partial ** 1.3,
    frequency: turn * pitch * partial * Math.sqrt(1 + 0.00012 * partial ** 2),
    decay: (2.2 + 0.9 * partial) / ring,
  }))
  return voice(ring * 1.6, (time) => {
    const attack = Math.min(1, time / 0.004)
    const ending = Math.min(1, (ring * 1.6 - time) / 0.05)
    return (
      attack *
      ending *
      heard.reduce(
        (sum, { loudness, frequency, decay }) => sum + loudness * Math.sin(frequency * time) * Math.exp(-decay * time),
        0,
      )
    )
  })
}

/** A wooden flute, with a little breath in it. */
export function flute(pitch: number, seconds: number): Float64Array {
  const breath = noise(Math.round(pitch * 10))
  let air = 0
  return voice(seconds + 0.12, (time) => {
    const shape = Math.min(1, time / 0.07) * Math.min(1, Math.max(0, (seconds + 0.12 - time) / 0.14))
    const trembling = 0.012 * Math.min(1, time / 0.5) * Math.sin(turn * 5.1 * time)
    const phase = turn * pitch * time + trembling * 8
    air += (breath() - air) * 0.3
    return shape * (Math.sin(phase) + 0.22 * Math.sin(2 * phase) + 0.09 * Math.sin(3 * phase) + 0.05 * air)
  })
}

/** Bowed strings far away: they swell, and die away again. */
export function strings(pitch: number, seconds: number): Float64Array {
  const players = [0.9975, 1, 1.0031].map((tuning, index) => ({ pitch: pitch * tuning, start: index * 1.7 }))
  const heard = partials(pitch, 7)
  return voice(seconds, (time) => {
    const swell = Math.sin((Math.PI * time) / seconds) ** 2
    const sound = players.reduce(
      (sum, player) =>
        sum +
        heard.reduce(
          (tone, partial) =>
            tone + Math.sin(turn * player.pitch * partial * time + player.start * partial) / partial ** 1.6,
          0,
        ),
      0,
    )
    return (swell * sound) / players.length
  })
}

/** A bell, or a bowl that is struck. */
export function bell(pitch: number, ring: number): Float64Array {
  const heard = [
    { partial: 0.5, loudness: 0.35, decay: 1 },
    { partial: 1, loudness: 1, decay: 1.3 },
    { partial: 2.01, loudness: 0.5, decay: 2 },
    { partial: 2.76, loudness: 0.3, decay: 3.2 },
    { partial: 5.4, loudness: 0.12, decay: 6 },
  ].filter(({ partial }) => partial * pitch < rate * 0.45)
  return voice(
    ring * 4,
    (time) =>
      heard.reduce(
        (sum, { partial, loudness, decay }) =>
          sum + loudness * Math.sin(turn * pitch * partial * time) * Math.exp((-decay * time) / ring),
        0,
      ) *
      Math.min(1, time / 0.003) *
      Math.min(1, (ring * 4 - time) / 0.2),
  )
}

/** A frame drum, struck with the hand. */
export function drum(): Float64Array {
  const skin = noise(11)
  return voice(0.5, (time) => {
    const body = Math.sin(turn * (72 * time + 2.2 * (1 - Math.exp(-18 * time)))) * Math.exp(-11 * time)
    return (body + 0.18 * skin() * Math.exp(-70 * time)) * Math.min(1, time / 0.002)
  })
}
