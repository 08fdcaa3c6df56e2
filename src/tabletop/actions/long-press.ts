import type { ScreenPoint } from '../camera/camera.ts'

const holdMs = 500
const mostStray = 6

/** Tells when one finger rests: it neither moves nor leaves, and no other comes. */
export function createLongPress(onLongPress: (pointerId: number) => void) {
  let pending: { id: number; at: ScreenPoint; timer: ReturnType<typeof setTimeout> } | undefined
  const cancel = () => {
    clearTimeout(pending?.timer)
    pending = undefined
  }
  return {
    isPending: () => pending !== undefined,
    cancel,
    down(id: number, at: ScreenPoint, isEligible: boolean) {
      // A second finger means something else than the first one alone.
      if (pending || !isEligible) return cancel()
      pending = {
        id,
        at,
        timer: setTimeout(() => {
          pending = undefined
          onLongPress(id)
        }, holdMs),
      }
      return undefined
    },
    move(id: number, { x, y }: ScreenPoint) {
      if (pending?.id === id && Math.hypot(x - pending.at.x, y - pending.at.y) > mostStray) cancel()
    },
    up(id: number) {
      if (pending?.id === id) cancel()
    },
  }
}
