import { useSyncExternalStore } from 'react'
import { getLargeLoadState, largeLoadPercent, subscribeLargeLoad } from '#platform/large-load.ts'
import { useStored } from '#platform/store.ts'
import { opening } from '#rooms/resume-member.ts'

/** Stands with a campaign from the press that opens it until the page loads anew. */
export function OpeningStatus({ code }: { code: string }) {
  const { loading } = useSyncExternalStore(subscribeLargeLoad, getLargeLoadState)
  const opened = useStored(opening)
  return (
    <p role="status" className="small figure empty:hidden">
      {loading?.code === code
        ? `Loading your campaign… ${largeLoadPercent(loading.loadedBytes, loading.totalBytes, false)}%`
        : opened?.code === code && opened.step}
    </p>
  )
}
