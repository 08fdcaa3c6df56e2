import { loadArchivedReport } from '#rooms/history/load-history.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { LoadButton } from './load-button.tsx'
import { useHistoryState } from './use-history.ts'

/** Stands in the place of an ended session that is kept online. */
export function ArchivedSessionLoader({ id, name }: { id: string; name: string }) {
  const { reportsLoading, reportError, awaited } = useHistoryState()
  if (awaited.has(id)) return <p className="small hint">This session is still on its way to the room.</p>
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
