import { setTimeout as pause } from 'node:timers/promises'
import { reportFault } from './report-fault.ts'

/** Deletes a little of what nobody needs any longer; true when there may be more of it. */
export type CleaningStep = () => Promise<boolean>

const betweenCleanings = 10 * 60_000

/** Whoever waits for an answer comes first: the database is free for so long after each step. */
const breath = 50

/**
 * Cleans up in the background for as long as the server runs, one step after the other. After a restart, all who were cut
 * off wait for their campaigns: only what an update needs begins at once.
 */
export function startCleaning(
  steps: readonly CleaningStep[],
  { pauseBetween = betweenCleanings, isUrgent = false } = {},
): { close(): Promise<void> } {
  let isOpen = true
  const clean = async () => {
    for (const step of steps) {
      try {
        while (isOpen && (await step())) await pause(breath)
      } catch (error) {
        reportFault('Cleaning up failed', error)
      }
    }
  }
  let cleaning = isUrgent ? clean() : Promise.resolve()
  const timer = setInterval(() => {
    cleaning = cleaning.then(clean)
  }, pauseBetween)
  timer.unref()
  return {
    close() {
      isOpen = false
      clearInterval(timer)
      return cleaning
    },
  }
}
