/*
 * Rebuilds the recap of an ended session from the snapshot kept in its campaign report and renders
 * it as titled lists. Reading the snapshot yields either a recap or undefined, and that outcome,
 * together with the check for a deferred report, decides between a loader, an error line and the
 * recap's sections.
 */
import { useMemo } from 'react'
import { parseArchivedSnapshot } from '#model/checks/archive/parse-archived-snapshot.ts'
import type { CampaignReport } from '#model/records/journal/campaign-report.ts'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import { isDeferredReport } from '#model/rules/journal/deferred-report.ts'
import { nothingRecordedText } from '#model/view/recap/recap-text.ts'
import { buildSessionRecap, type SessionRecap } from '#model/view/recap/session-recap.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { ArchivedSessionLoader } from '../history/archived-session-loader.tsx'

interface ArchivedRecapProps {
  session: PlaySession
  /** The campaign as it stood when the session ended. */
  report: CampaignReport
}

/** What the DM reads of an ended session. */
export function ArchivedRecap({ session, report }: ArchivedRecapProps) {
  // Runs before the deferred check because a hook must not come after a conditional return. For a
  // deferred report the result is discarded.
  const recap = useMemo(() => readRecap(session, report), [session, report])
  if (isDeferredReport(report)) return <ArchivedSessionLoader id={report.id} name={session.name} />
  if (!recap) {
    return <ErrorLine>This archived report cannot be read. Keep its original backup for recovery.</ErrorLine>
  }
  return (
    <>
      <p className="small hint">Worked out from this session's ledger and activity. It is not stored.</p>
      <RecapSections recap={recap} />
    </>
  )
}

/**
 * Parsing and building share one try block, so a failure in either ends as undefined and shows the
 * error line instead of breaking the render.
 */
function readRecap(session: PlaySession, { snapshot }: CampaignReport): SessionRecap | undefined {
  try {
    return buildSessionRecap(parseArchivedSnapshot(snapshot), session, { kind: 'dm' })
  } catch {
    return undefined
  }
}

function RecapSections({ recap: { sections } }: { recap: SessionRecap }) {
  // A recap without sections is a valid result, unlike undefined, so it gets a plain hint and no
  // error.
  if (sections.length === 0) return <p className="hint">{nothingRecordedText}.</p>
  return sections.map(({ key, title, lines }) => (
    <section key={key} className="mt-3">
      <h3 className="font-semibold">{title}</h3>
      <ul>
        {lines.map((line, index) => (
          <li key={index}>{line}</li>
        ))}
      </ul>
    </section>
  ))
}
