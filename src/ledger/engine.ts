import { preloadCryptography } from '#contract/cryptography.ts'
import { refuse } from '#model/base/refusal.ts'
import { toast } from '#platform/toasts.ts'
import { assertSeatContext, captureSeatContext } from '#storage/device/room/seat-context.ts'
import type * as engineParts from './engine-parts.ts'

export type Engine = typeof engineParts

/** Kept once it is there: browsers take milliseconds for another import, which every press would wait for. */
let loaded: Engine | undefined

/** The rules are most of the program, and no screen needs them to be drawn: they load behind the first one. */
export async function preloadEngine() {
  try {
    if (!loaded) [loaded] = await Promise.all([import('./engine-parts.ts'), preloadCryptography()])
    return loaded
  } catch {
    return refuse('The rules could not be loaded. Check your connection, then reload the page and try again.')
  }
}

/** The rules for an action; one that had to wait for them while the user opened another campaign ends here. */
export async function loadEngine(): Promise<Engine> {
  const begun = captureSeatContext()
  const engine = await (loaded ?? tellWaiting(preloadEngine()))
  assertSeatContext(begun)
  return engine
}

/** How many presses wait for the rules. They share one message. */
let waiting = 0
let message: string | number | undefined

/** On a slow line, the first press would go unanswered for seconds. */
async function tellWaiting<T>(loading: Promise<T>): Promise<T> {
  waiting += 1
  const timer = setTimeout(() => {
    message ??= toast.loading('The rules are still loading. What you pressed is done as soon as they are here.')
  }, 1000)
  try {
    return await loading
  } finally {
    clearTimeout(timer)
    waiting -= 1
    if (waiting === 0 && message !== undefined) {
      toast.dismiss(message)
      message = undefined
    }
  }
}
