import { clamp } from '#model/base/clamp.ts'

/** Where everybody stands in the chase for the loot. Times in seconds, places in pixels of the track. */

export const loopTime = 15
export const coinCount = 30

const travellerStart = -256
const restingShare = 0.6

/** The share of the way done: every second has a rest, a pull, and another short rest. */
export function stepProgress(time: number): number {
  const within = clamp(time, 0, 10)
  const seconds = Math.floor(within)
  return (seconds + clamp((within - seconds - restingShare) / 0.3, 0, 1)) / 10
}

interface CoinPlace {
  x: number
  y: number
}

interface ChaseScene {
  traveller: number
  rogue: number
  /** The rogue bends down for a coin. */
  collecting: boolean
  /** The rider, while in sight. */
  hunter: number | undefined
  /** Each coin, while it lies there. */
  coins: (CoinPlace | undefined)[]
}

export function chaseSceneAt(time: number, trackWidth: number): ChaseScene {
  const way = trackWidth + 400
  const travellerAt = (at: number) => travellerStart + stepProgress(at) * way
  const rogue = travellerAt(time - 2)
  const step = (time - 2) % 1
  const ride = clamp((time - 9) / 5.8, 0, 1)

  const coinAt = (coin: number): CoinPlace | undefined => {
    const inStep = coin % 3
    const dropped = Math.floor(coin / 3) + 0.68 + 0.04 * inStep
    // Just behind the sack at that moment.
    const x = travellerAt(dropped) + 65 - 6 * inStep
    if (time < dropped || rogue + 105 >= x) return undefined
    const fall = clamp((time - dropped) / 0.35, 0, 1)
    return { x, y: 116 + 12 * fall - 6 * Math.sin(Math.PI * fall) }
  }

  return {
    traveller: travellerAt(time),
    rogue,
    collecting: time > 2 && (step > restingShare || step < 0.25),
    hunter: time >= 9 ? -240 + ride * (trackWidth + 280) : undefined,
    coins: Array.from({ length: coinCount }, (_, coin) => coinAt(coin)),
  }
}
