/*
 * Shows a state as a word, with an icon for some states and classes for its look.
 */
import { Check, CircleAlert } from 'lucide-react'
import { clsx } from 'clsx'

/** Waits for somebody's yes. */
const open = new Set(['draft', 'proposed', 'pending'])
const marks = { blocked: CircleAlert, completed: Check, fulfilled: Check, delivered: Check, arrived: Check } as const
/**
 * Asks for own keys, so a word such as "toString" finds no inherited member and gets no mark.
 */
const isMarked = (state: string): state is keyof typeof marks => Object.hasOwn(marks, state)

/** How something stands, behind its name: "active", "blocked", "draft" … */
export function WorkState({ state }: { state: string }) {
  const Mark = isMarked(state) ? marks[state] : undefined
  // "blocked" has an icon but isn't done; "completed" has an icon and is.
  const isDone = Mark !== undefined && state !== 'blocked'
  return (
    <>
      <span className="read-aloud"> · </span>
      <span className={clsx('work-state', `work-state--${state}`, open.has(state) && 'is-open', isDone && 'is-done')}>
        {Mark && <Mark className="ico" aria-hidden />}
        <span className="work-word">{state === 'dm-overridden' ? 'ended by the DM' : state}</span>
      </span>
    </>
  )
}
