import { type CSSProperties, useId } from 'react'
import type { ImportJob } from '#ledger/library/import-job.ts'

/** Even the first page of many shows that something goes on. */
const leastPart = 0.04

/** How far a PDF has come on its way into the library. */
export function ImportLine({ job: { name, page, total, phase } }: { job: ImportJob }) {
  const id = useId()
  const part = Math.max(leastPart, total > 0 ? page / total : 0)
  return (
    <div className="import-line">
      <p id={id} className="one-line">
        {phase === 'save' ? `Saving ${name}` : `Reading ${name}: page ${page} of ${total}`}
      </p>
      <div
        role="progressbar"
        aria-labelledby={id}
        aria-valuenow={Math.round(part * 100)}
        style={{ '--part': part } as CSSProperties}
      />
    </div>
  )
}
