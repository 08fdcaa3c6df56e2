import { rate } from './wave-file.ts'

/** A loop's end leads into its beginning: whatever rings on past the end is heard at the start. */
export type Loop = Float64Array<ArrayBuffer>

type Filter = (sample: number) => number

export const silence = (seconds: number): Loop => new Float64Array(seconds * rate)

/** Lays a voice over what the loop has, from the given second on. */
export function lay(loop: Loop, at: number, voice: Float64Array, loudness = 1): void {
  const start = Math.round(at * rate) + loop.length
  voice.forEach((sample, index) => {
    const place = (start + index) % loop.length
    loop[place] = (loop[place] ?? 0) + sample * loudness
  })
}

/** Goes around twice, since only then has the filter heard what comes before the start. */
export function filtered(loop: Loop, filter: Filter): Loop {
  loop.forEach(filter)
  return loop.map(filter)
}

function gentleLowPass(cutoff: number): Filter {
  const share = 1 - Math.exp((-2 * Math.PI * cutoff) / rate)
  let level = 0
  return (sample) => (level += (sample - level) * share)
}

export function lowPass(cutoff: number): Filter {
  const [first, second] = [gentleLowPass(cutoff), gentleLowPass(cutoff)]
  return (sample) => second(first(sample))
}

export function highPass(cutoff: number): Filter {
  const [first, second] = [gentleLowPass(cutoff), gentleLowPass(cutoff)]
  return (sample) => {
    const higher = sample - first(sample)
    return higher - second(higher)
  }
}

/** A room: sound comes back from four walls, ever duller, and two corners blur it. */
export function room(seconds: number, wet: number): Filter {
  const walls = [0.0297, 0.0371, 0.0411, 0.0437].map((delay) => {
    const line = new Float64Array(Math.round(delay * rate))
    const [damp, feedback] = [gentleLowPass(2600), 0.001 ** (delay / seconds)]
    let place = 0
    return (sample: number) => {
      const back = line[place] ?? 0
      line[place] = sample + damp(back) * feedback
      place = (place + 1) % line.length
      return back
    }
  })
  const corners = [0.005, 0.0017].map((delay) => {
    const line = new Float64Array(Math.round(delay * rate))
    let place = 0
    return (sample: number) => {
      const back = line[place] ?? 0
      const into = sample + back * 0.7
      line[place] = into
      place = (place + 1) % line.length
      return back - into * 0.7
    }
  })
  return (sample) => {
    const walled = walls.reduce((sum, wall) => sum + wall(sample), 0) / walls.length
    return sample * (1 - wet) + corners.reduce((sound, corner) => corner(sound), walled) * wet
  }
}

/** As loud on average as asked for, unless a peak would be cut. */
export function levelled(loop: Loop, loudness: number): Loop {
  const average = Math.sqrt(loop.reduce((sum, sample) => sum + sample ** 2, 0) / loop.length)
  const peak = loop.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
  const factor = Math.min(loudness / average, 0.9 / peak)
  return loop.map((sample) => sample * factor)
}
