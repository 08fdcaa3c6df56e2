/*
 * Unfolds what a recorded change replaced, showing only the fields whose value differs, and draws
 * nothing if there are none.
 */
import type { ActivityChange } from '#model/records/journal/activity-event.ts'
import { Disclosure } from '#ui/controls/disclosure.tsx'

/** What a change by hand replaced, field by field. */
export function RecordedChanges({ change }: { change: ActivityChange }) {
  const [before, after] = [change.before ?? {}, change.after ?? {}]
  // Fields of both sides are gathered, so one that was added or taken away is listed too.
  const fields = Object.keys({ ...before, ...after }).filter((field) => before[field] !== after[field])
  if (fields.length === 0) return null
  return (
    <Disclosure variant="inline" summary="Recorded changes">
      <ul className="records-changes">
        {fields.map((field) => (
          <li key={field}>
            <span className="hint">{field.replace(/([a-z])([A-Z])/g, '$1 $2')}:</span> {told(before[field])}{' '}
            <span className="arrow">→</span> {told(after[field])}
          </li>
        ))}
      </ul>
    </Disclosure>
  )
}

/**
 * A field that is absent is 'Not recorded', while one recorded as null is 'none'. Zero stays '0'.
 */
function told(value: string | number | boolean | null | undefined): string {
  if (value === undefined) return 'Not recorded'
  if (typeof value === 'boolean') return value ? 'yes' : 'no'
  return String(value ?? 'none')
}
