import { filtered, highPass, lay, levelled, type Loop, lowPass, room, silence } from './loop.ts'
import { noise } from './noise.ts'
import { rate } from './wave-file.ts'

/** What could be heard in a place. All last 20 seconds. */

const seconds = 20
const turn = 2 * Math.PI

/** Noise whose loudness comes and goes; each wave fits the loop a whole number of times. */
function gusts(seed: number, depth: number, waves: readonly number[]): Loop {
  const next = noise(seed)
  return silence(seconds).map((_, index) => {
    const place = (turn * index) / (seconds * rate)
    const wind = waves.reduce((sum, wave, order) => sum + Math.sin(wave * place + order * 2), 0) / waves.length
    return next() * (1 + depth * wind)
  })
}

function blend(...parts: readonly (readonly [loop: Loop, level: number])[]): Loop {
  return silence(seconds).map((_, index) => parts.reduce((sum, [loop, level]) => sum + (loop[index] ?? 0) * level, 0))
}

/** A short sound that dies away. */
function drop(length: number, sound: (time: number) => number): Float64Array {
  return Float64Array.from({ length: Math.round(length * rate) }, (_, index) => {
    const time = index / rate
    return sound(time) * Math.min(1, time / 0.001) * Math.exp((-6 * time) / length)
  })
}

/** Calls back at irregular moments, so many times in a loop. */
function scatter(seed: number, count: number, each: (at: number, chance: () => number) => void): void {
  const next = noise(seed)
  const chance = () => (next() + 1) / 2
  for (let index = 0; index < count; index += 1) each(chance() * seconds, chance)
}

/** A fire in the hearth: it breathes, and its logs crackle. */
function fire(): Loop {
  const crackling = silence(seconds)
  const spark = noise(21)
  scatter(22, 260, (at, chance) => {
    const isLog = chance() > 0.94
    const length = isLog ? 0.05 + 0.05 * chance() : 0.004 + 0.016 * chance()
    lay(
      crackling,
      at,
      drop(length, () => spark()),
      (isLog ? 0.9 : 0.5) * chance() ** 2,
    )
  })
  const breath = filtered(filtered(gusts(23, 0.5, [3, 7, 11]), lowPass(220)), highPass(40))
  const flames = filtered(filtered(gusts(24, 0.7, [5, 13, 29]), lowPass(900)), highPass(250))
  return levelled(blend([crackling, 1.2], [breath, 0.9], [flames, 0.22]), 0.07)
}

/** A well on the square: running water, with bubbles in it. */
function water(): Loop {
  const bubbles = silence(seconds)
  scatter(31, 420, (at, chance) => {
    const pitch = 420 + 900 * chance() ** 2
    const length = 0.03 + 0.07 * chance()
    // A bubble sings higher as it rises.
    const blip = drop(length, (time) => Math.sin(turn * pitch * (time + 2.2 * time ** 2)))
    lay(bubbles, at, blip, 0.22 * chance())
  })
  const stream = filtered(filtered(gusts(32, 0.25, [4, 9, 17]), lowPass(1400)), highPass(350))
  const spray = filtered(filtered(gusts(33, 0.3, [6, 11]), highPass(2200)), lowPass(6000))
  return levelled(filtered(blend([bubbles, 1], [stream, 0.32], [spray, 0.06]), room(0.6, 0.15)), 0.06)
}

/** A summer night: crickets near and far, and a breath of wind. */
function crickets(): Loop {
  const loop = silence(seconds)
  const singers = [
    { pitch: 4350, pause: 0.8, pulses: 4, level: 0.2 },
    { pitch: 4720, pause: 1.25, pulses: 3, level: 0.12 },
    { pitch: 3980, pause: 0.625, pulses: 3, level: 0.05 },
  ]
  for (const [order, { pitch, pause, pulses, level }] of singers.entries()) {
    const next = noise(41 + order)
    const pulse = Float64Array.from({ length: Math.round(0.024 * rate) }, (_, index) => {
      const time = index / rate
      return Math.sin(turn * pitch * time) * Math.sin((Math.PI * time) / 0.024) ** 2
    })
    for (let at = order * 0.21; at < seconds; at += pause) {
      // Now and then one of them listens.
      if (next() > 0.7) continue
      const start = at + 0.03 * next()
      for (let count = 0; count < pulses; count += 1)
        lay(loop, start + count * 0.036, pulse, level * (0.7 + (0.3 * count) / pulses))
    }
  }
  const wind = filtered(filtered(gusts(44, 0.6, [2, 3, 5]), lowPass(420)), highPass(80))
  return levelled(filtered(blend([loop, 1], [wind, 0.1]), room(0.9, 0.2)), 0.045)
}

/** A corridor under the earth: air moves somewhere, and water drips. */
function dungeon(): Loop {
  const drips = silence(seconds)
  scatter(51, 11, (at, chance) => {
    const pitch = 900 + 900 * chance()
    const drip = drop(0.09, (time) => Math.sin(turn * pitch * (time + 3 * time ** 2)))
    lay(drips, at, drip, 0.25 + 0.5 * chance())
  })
  const air = filtered(filtered(gusts(52, 0.7, [1, 2, 5]), lowPass(170)), highPass(35))
  const draught = filtered(filtered(gusts(53, 0.8, [2, 3]), lowPass(700)), highPass(380))
  return levelled(blend([filtered(drips, room(3.2, 0.6)), 0.8], [air, 1.3], [draught, 0.16]), 0.06)
}

export const ambience = { fire, water, crickets, dungeon }
