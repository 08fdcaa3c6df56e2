import { reportFailure } from '#ledger/run.ts'
import { canonicalJson } from '#model/base/canonical-json.ts'
import type { EditReport } from '#model/records/journal/edit-report.ts'
import { formatMoment } from '#platform/format-moment.ts'
import { downloadJson } from '#platform/save-file.ts'
import { useNoneYet } from '#shell/history/use-none-yet.ts'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'

/** What changed on characters' sheets while the DM let them be edited. */
export function EditReports({ reports }: { reports: readonly EditReport[] }) {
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

/** As it is stored, but for the ids in it. */
const valueText = (value: unknown) =>
  JSON.stringify(value, (name, part: unknown) => (/^id$|Id$/.test(name) ? undefined : part))

function Changes({ report: { before, after } }: { report: EditReport }) {
  const fields = (Object.keys(after) as (keyof typeof after)[]).filter(
    (field) => canonicalJson(before[field]) !== canonicalJson(after[field]),
  )
  return (
    <ul className="records-changes mb-3">
      {fields.length === 0 && <li>Nothing differs.</li>}
      {fields.map((field) => (
        <li key={field}>
          <strong>{field}:</strong> {valueText(before[field]) ?? 'Not recorded'} <span className="arrow">→</span>{' '}
          {valueText(after[field])}
        </li>
      ))}
    </ul>
  )
}
