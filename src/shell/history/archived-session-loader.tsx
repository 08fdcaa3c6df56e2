import { useEffect } from 'react'
import type { PlaySession } from '#model/records/journal/play-session.ts'
import type { UnreadArchive } from '#model/view/history/archive-reading.ts'
import { loadArchivedReport } from '#rooms/history/load-history.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { LoadButton } from './load-button.tsx'
import { useHistoryState } from './use-history.ts'

interface ArchivedSessionLoaderProps {
  id: string
  name: string
  /** Whoever comes here has asked for it already: the button is for another try. */
  isAskedFor?: boolean
}

/** Stands in the place of an ended session that is kept online. */
export function ArchivedSessionLoader({ id, name, isAskedFor = false }: ArchivedSessionLoaderProps) {
  const { reportsLoading, reportError, awaited } = useHistoryState()
  const isAwaited = awaited.has(id)
  useEffect(() => {
    // The line below the button says what failed.
    if (isAskedFor && !isAwaited) loadArchivedReport(id).catch(() => {})
  }, [isAskedFor, isAwaited, id])
  if (isAwaited) return <p className="small hint">This session is still on its way to the room.</p>
  const isLoading = reportsLoading.has(id)
  return (
    <div role="group" aria-label={`Archived session ${name}`} className="grid justify-items-start gap-2">
      <LoadButton
        isLoading={isLoading}
        label="Load this session"
        loadingLabel="Loading this session…"
        load={() => loadArchivedReport(id)}
      />
      {!isLoading && <ErrorLine>{reportError}</ErrorLine>}
    </div>
  )
}

interface UnreadSessionProps {
  session: Pick<PlaySession, 'id' | 'name'>
  reading: UnreadArchive
}

/** Stands in the place of what an ended session moved, where that isn't known here. */
export function UnreadSession({ session: { id, name }, reading }: UnreadSessionProps) {
  if (reading.deferred) return <ArchivedSessionLoader id={id} name={name} />
  return reading.withheld ? <p className="small hint">{reading.error}</p> : <ErrorLine>{reading.error}</ErrorLine>
}
