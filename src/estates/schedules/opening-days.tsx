/*
 * Draws the opening days of a schedule draft as checkboxes, with a text field for the same value.
 * Both write the one string draft.days through onChange, so the parent holds the state and a
 * change in one shows in the other.
 */
import { clsx } from 'clsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { excludedDays, readCycle, readDays, type ScheduleDraft } from './schedule-draft.ts'

interface OpeningDaysProps {
  draft: ScheduleDraft
  /** The campaign's day. */
  day: number
  disabled: boolean
  onChange: (days: string) => void
}

/** The days of the cycle, as a row of a calendar. Chosen ones that the cycle lacks by now stay there to be cleared. */
export function OpeningDays({ draft, day, disabled, onChange }: OpeningDaysProps) {
  const cycle = readCycle(draft.cycle)
  // Leaves out what is no position, and the set merges duplicates: "1,1,x" ticks one box, Day 2.
  const open = new Set(readDays(draft.days).filter((position) => Number.isInteger(position) && position >= 0))
  // With a cycle of 3 and days 0 to 4, positions 3 and 4 follow the regular three boxes as Day 4
  // and Day 5.
  const excluded = excludedDays([...open], cycle).toSorted((a, b) => a - b)
  const toggle = (position: number, isOpen: boolean) => {
    // A click rewrites the string from the set, so unreadable entries and duplicates go with it.
    // The comparison is numeric because the default sort puts 10 before 2.
    const next = new Set(open)
    if (isOpen) next.add(position)
    else next.delete(position)
    onChange([...next].toSorted((a, b) => a - b).join(','))
  }
  return (
    <fieldset disabled={disabled}>
      <legend className="label">Opening days</legend>
      <div className="schedule-days">
        {[...Array.from({ length: cycle }, (_, position) => position), ...excluded].map((position) => (
          <label
            key={position}
            className={clsx(position >= cycle && 'is-excluded', cycle > 0 && position === day % cycle && 'is-today')}
          >
            <input
              type="checkbox"
              className="checkbox-box"
              checked={open.has(position)}
              onChange={({ currentTarget }) => toggle(position, currentTarget.checked)}
            />
            Day {position + 1}
          </label>
        ))}
      </div>
      <Disclosure summary="Advanced opening-day entry" variant="inline">
        <TextField
          label="Open days in cycle (0-based, comma separated)"
          hint="Day 1 is stored as 0. Selected days remain visible and are never silently removed."
          placeholder="0,1,2,3,4"
          value={draft.days}
          onChange={onChange}
        />
      </Disclosure>
    </fieldset>
  )
}
