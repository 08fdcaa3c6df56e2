/*
 * Searches the stored entries, pages back through them and exports what is loaded. The results,
 * the cursor and the filters they were found with are kept in the journal, while the two fields
 * hold what is being typed. A search replaces all three. Loading older entries goes on from the
 * cursor with the filters of that search, whatever the fields say by then.
 */
import { useState } from 'react'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { Suggestions } from '#ui/controls/suggestions.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { MonitorJournalEntry } from './journal-entry.tsx'
import { type Journal, readHistory, saveMonitorJson } from './use-journal.ts'

/**
 * Suggestions for the source field, which takes other names too.
 */
const usualSources = [
  'monitoring',
  'performance',
  'development',
  'diagnostics',
  'workflows',
  'devices',
  'multiplayer',
  'room-storage',
  'campaign-limit',
  'reports',
  'recovery',
]

export function HistoryTab({ journal }: { journal: Journal }) {
  const { kept, keep, isBusy, run, tell } = journal
  const { entries, next, searched } = kept
  // Starts from the last search, so that the fields match the entries when the tab is opened
  // again.
  const [query, setQuery] = useState(searched.query)
  const [source, setSource] = useState(searched.source)

  async function search() {
    // Held before the wait, so that typing in the meantime is not recorded as what was searched
    // for.
    const wanted = { query, source }
    const found = await readHistory(wanted)
    keep({ entries: found.entries, next: found.next, searched: wanted })
  }

  async function loadOlder() {
    // The cursor belongs to the search that gave it. With the fields' present text, the pages of
    // two different searches would be mixed.
    const older = await readHistory(searched, next)
    // Appends to what is kept when the answer arrives, not to the list of this render. A missing
    // `next` marks the end and disables the button.
    keep((last) => ({ entries: [...last.entries, ...older.entries], next: older.next }))
  }

  // Saves the loaded entries with the cursor and filters needed to go on from there. Nothing is
  // told unless the saving reports success.
  async function exportEntries() {
    const isSaved = await saveMonitorJson('coinreckon-monitoring-page.json', {
      exportedAt: Date.now(),
      entries,
      next,
      filters: searched,
      retention: 'No automatic deletion; continue using next cursor for complete history.',
    })
    if (isSaved) tell('This page was exported; load older entries to include earlier history.')
  }

  return (
    <section id="monitor-history" className="monitor-tab" aria-labelledby="monitor-history-title">
      <h3 id="monitor-history-title" className="subheading">
        Monitoring history
      </h3>
      <Form className="monitor-search" onSend={() => run(search)}>
        <TextField label="Search explanations" type="search" maxLength={500} value={query} onChange={setQuery} />
        <TextField
          label="Log source"
          list="monitor-sources"
          maxLength={100}
          placeholder="All sources"
          value={source}
          onChange={setSource}
        />
        <Suggestions id="monitor-sources" of={usualSources} />
        <Button type="submit" variant="secondary" disabled={isBusy}>
          Search logs
        </Button>
      </Form>
      {entries.length === 0 && (
        <p className="hint">No matching entries. An absent source is reported as a coverage gap in the daily report.</p>
      )}
      <div>
        {entries.map((entry) => (
          <MonitorJournalEntry key={entry.id} entry={entry} />
        ))}
      </div>
      <p className="monitor-buttons">
        <Button variant="secondary" disabled={isBusy || next === undefined} onClick={() => void run(loadOlder)}>
          Load older entries
        </Button>
        <Button variant="secondary" disabled={isBusy || entries.length === 0} onClick={() => void run(exportEntries)}>
          Export loaded entries
        </Button>
      </p>
    </section>
  )
}
