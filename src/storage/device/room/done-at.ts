import type { ApplyOptions } from '#model/commands/apply-options.ts'
import { anybodysKey, keepValue, parseValue, readValue } from '#platform/device-values.ts'
import { serverNow } from '#platform/server-clock.ts'

/*
 * When this device did what its rooms don't have yet. It stands beside the commands, which may wait in the seat, in the one
 * of a tab that was closed, or in a recovery copy.
 */

const key = anybodysKey('coinreckon.done-at.v1')

/** As many as wait in a few rooms. */
const mostKept = 300

/** What is sent sooner than this was done at once: the moment on the line is none. */
const atOnce = 10_000

type Times = readonly (readonly [id: string, doneAt: number])[]

function readTimes(): Times {
  const stored = parseValue(readValue(key))
  return Array.isArray(stored) ? stored : []
}

/** Notes when something is done, and gives that: the first time counts. */
export function noteDone(id: string, doneAt = serverNow()): number {
  const times = readTimes()
  const known = times.find(([other]) => other === id)
  if (known) return known[1]
  keepValue(key, JSON.stringify([...times, [id, doneAt]].slice(-mostKept)))
  return doneAt
}

/** Forgets it: nobody will send these any more. */
export function forgetDone(ids: readonly string[]): void {
  const times = readTimes()
  const left = times.filter(([id]) => !ids.includes(id))
  if (left.length < times.length) keepValue(key, left.length > 0 ? JSON.stringify(left) : null)
}

/** For a command on this device's copy, which has the same times whenever it is made anew. */
export const timesHere = (id: string): Pick<ApplyOptions, 'doneAt' | 'arrivedAt'> => ({
  doneAt: noteDone(id),
  arrivedAt: serverNow(),
})

/**
 * How long ago commands were done, for the room; nothing where none had to wait. By the server's clock, since a device's own
 * is often set right the moment it has a line again.
 */
export function agesOf(commands: readonly { id: string }[]): { ages?: number[] } {
  const times = new Map(readTimes())
  const now = serverNow()
  const ages = commands.map(({ id }) => now - (times.get(id) ?? now)).map((age) => (age < atOnce ? 0 : age))
  return ages.some(Boolean) ? { ages } : {}
}
