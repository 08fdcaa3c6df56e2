import { preloadCryptography } from '#contract/cryptography.ts'
import { refuse } from '#model/base/refusal.ts'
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
  const engine = await preloadEngine()
  assertSeatContext(begun)
  return engine
}
