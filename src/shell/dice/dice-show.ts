import { createListeners } from '#platform/listeners.ts'
import type { DicePlan } from './dice-plan.ts'
import type { DiceRoller } from './dice-roller.ts'
import { combinePercentile } from './percentile.ts'

/** The roll that is on the screen. */
interface ShownRoll {
  caption: string
  /** The dice lie still, or there are none. */
  settled: boolean
  /** The dice came to lie otherwise than recorded, so they are hidden. */
  mismatch: boolean
}

interface DiceShow {
  subscribe: (listener: () => void) => () => void
  current: () => ShownRoll | undefined
  show: (caption: string, plan: DicePlan, themeId: string) => Promise<void>
  close: () => void
}

const holdTime = 2600

/** Shows one roll at a time; the newest takes the place of one that is still rolling. */
export function createDiceShow(loadRoller: (themeId: string) => Promise<DiceRoller>): DiceShow {
  const { subscribe, notify } = createListeners()
  let shown: ShownRoll | undefined
  /** Raised by every roll and every close: whoever waited for the dice then knows that it came too late. */
  let turn = 0
  let closing: ReturnType<typeof setTimeout> | undefined
  let roller: Promise<DiceRoller> | undefined

  function set(next: ShownRoll | undefined): void {
    shown = next
    notify()
  }

  function close(): void {
    turn += 1
    clearTimeout(closing)
    set(undefined)
    // Without a roller there are no dice to clear.
    roller?.then((dice) => dice.clear()).catch(() => {})
  }

  async function show(caption: string, plan: DicePlan, themeId: string): Promise<void> {
    turn += 1
    const mine = turn
    clearTimeout(closing)
    set({ caption, settled: false, mismatch: false })
    let mismatch = false
    try {
      roller ??= loadRoller(themeId)
      const dice = await roller
      if (mine !== turn) return
      const faces = await dice.roll(plan.notation, themeId)
      if (mine !== turn) return
      mismatch = !landedOnRecorded(plan, faces)
      if (mismatch) {
        // oxlint-disable-next-line no-console -- only whoever looks after the dice can do anything about it
        console.warn(
          `[dice] The 3D dice did not land on the recorded values: ${plan.notation} showed ${JSON.stringify(faces)}`,
        )
        dice.clear()
      }
    } catch (error) {
      if (mine !== turn) return
      // oxlint-disable-next-line no-console -- the caption tells the result all the same
      console.warn('[dice] 3D dice unavailable', error)
    }
    set({ caption, settled: true, mismatch })
    closing = setTimeout(close, holdTime)
  }

  return { subscribe, current: () => shown, show, close }
}

/** What the faces that lie there mean: of percentile dice, all the tens come first, then all the units. */
function recombineRolled(plan: Pick<DicePlan, 'results'>, faces: readonly number[]): readonly number[] {
  if (plan.results[0]?.sides !== 100) return faces
  const half = Math.floor(faces.length / 2)
  return faces.slice(0, half).map((tens, index) => combinePercentile(tens, faces[half + index] ?? 0))
}

export function landedOnRecorded(plan: Pick<DicePlan, 'results'>, faces: readonly number[]): boolean {
  const shown = recombineRolled(plan, faces)
  return shown.length === plan.results.length && plan.results.every(({ value }, index) => value === shown[index])
}
