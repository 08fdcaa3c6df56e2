/*
 * Lists the recorded price changes, newest first, from the journal's events. The DM can also
 * unfold what each change replaced; others see only its summary and time.
 */
import { useMemo } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { ActivityBook, ActivityLine } from '#shell/history/activity-line.tsx'
import { useNoneYet } from '#shell/history/use-none-yet.ts'
import { LongList } from '#ui/lists/long-list.tsx'
import { RecordedChanges } from './recorded-changes.tsx'
import './records.css'

export function PriceChanges() {
  const dm = useSeat().role === 'dm'
  const events = useLedgerValue(({ journal }) => journal.events)
  // Missing events count as none. The memo keeps the sorted list until the events change.
  const changes = useMemo(
    () => (events ?? []).filter(({ kind }) => kind === 'prices').toSorted((a, b) => b.at - a.at),
    [events],
  )
  const none = useNoneYet('price changes', 'No price changes recorded.')
  // Stands below the hooks, which have to run even when the list is empty.
  if (changes.length === 0) return <p className="hint">{none}</p>
  return (
    <ActivityBook>
      <LongList items={changes} keyOf={({ id }) => id} rowHeight={58} label="Price changes">
        {({ summary, at, change }) => (
          <ActivityLine summary={summary} at={at}>
            {dm && change && <RecordedChanges change={change} />}
          </ActivityLine>
        )}
      </LongList>
    </ActivityBook>
  )
}
