/*
 * Shows the character edit reports it is given, each in a disclosure with its changes and a
 * download of the whole report as JSON. It filters nothing, so the caller has to pass only what
 * this seat may see.
 */
import { reportFailure } from '#ledger/run.ts'
import type { EditReport } from '#model/records/journal/edit-report.ts'
import { sheetChanges } from '#model/rules/characters/sheet-changes.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { downloadJson } from '#platform/save-file.ts'
import { useNoneYet } from '#shell/history/use-none-yet.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'

/** What changed on characters' sheets while the DM let them be edited. */
export function EditReports({ reports }: { reports: readonly EditReport[] }) {
  // A hook, so it is called even when there are reports and its words aren't shown.
  const none = useNoneYet('character edits', 'No character edits recorded.')
  return (
    <>
      <p className="small hint">Before and after each DM editing window.</p>
      {reports.length === 0 && <p className="hint">{none}</p>}
      {reports.map((report) => (
        <Disclosure key={report.id} variant="inline" summary={`${report.name} · ${formatMoment(report.at)}`}>
          <Changes report={report} />
          <Button
            variant="secondary"
            onClick={() =>
              void reportFailure(() => downloadJson(`coinreckon-character-edits-${report.id}.json`, report))
            }
          >
            Download changes
          </Button>
        </Disclosure>
      ))}
    </>
  )
}

function Changes({ report: { before, after } }: { report: EditReport }) {
  // Goes through the fields of the sheet as it was afterwards and joins what sheetChanges tells of
  // each. A field with an empty list leaves no line, and when all are empty the list says that
  // nothing differs.
  const changes = (Object.keys(after) as (keyof typeof after)[]).flatMap((field) => sheetChanges(field, before, after))
  return (
    <ul className="records-changes mb-3">
      {changes.length === 0 && <li>Nothing differs.</li>}
      {changes.map((change) => (
        <li key={change.label}>
          <strong>{change.label}:</strong> {change.before} <span className="arrow">→</span> {change.after}
        </li>
      ))}
    </ul>
  )
}
