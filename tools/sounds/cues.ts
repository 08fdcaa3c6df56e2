/*
 * Computes three short effects as arrays of samples, once, when the module is loaded. Each voice
 * is a function from seconds to a sample; voices are summed into one, which is read sample by
 * sample from zero and faded out.
 */
import { noise } from './noise.ts'
import { rate } from './wave-file.ts'

/** Short sounds that go with what the user does. */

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

function paper() {
  const next = noise(7)
  let smooth = 0
  return (time: number) => {
    // The share taken of fresh noise grows from 0.25 to about 0.44, so the rustle gets brighter.
    // The level carries over between calls, so each time must be asked for once, in order.
    smooth += (next() - smooth) * (0.25 + 0.5 * time)
    const swish = Math.sin(Math.PI * Math.min(1, time / 0.34)) ** 2
    const crackle = next() > 0.985 ? next() * 0.35 : 0
    return (smooth * 0.8 + crackle) * swish
  }
}

function mix(...voices: ((time: number) => number)[]) {
  return (time: number) => voices.reduce((sum, voice) => sum + voice(time), 0)
}

function cue(seconds: number, sound: (time: number) => number): Float64Array {
  const samples = Math.round(seconds * rate)
  return Float64Array.from({ length: samples }, (_, index) => {
    // The last 20 ms, 441 samples, fall to 1/441, so no sound stops with a click.
    const ending = Math.min(1, (samples - index) / (0.02 * rate))
    return sound(index / rate) * ending
  })
}

export const cues = {
  coins: cue(0.5, mix(clink(0, 2350, 0.4), clink(0.07, 2840, 0.34), clink(0.15, 2120, 0.26))),
  loot: cue(
    0.9,
    mix(
      clink(0, 880, 0.3),
      clink(0.09, 1320, 0.3),
      clink(0.2, 1760, 0.3),
      clink(0.3, 2640, 0.2),
      clink(0.36, 2350, 0.16),
    ),
  ),
  page: cue(0.38, paper()),
}
