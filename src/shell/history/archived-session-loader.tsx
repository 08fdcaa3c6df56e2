import { useEffect } from 'react'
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
