import type { ComponentProps } from 'react'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'
import type { LedgerCoverageNote } from './earlier-entries.tsx'

const Note = lazyPart(async () => (await import('./earlier-entries.tsx')).LedgerCoverageNote, Nothing)

/** Says from when on a sum counts. Only a room keeps earlier entries for itself: without one, nothing loads. */
export function LedgerCoverage(props: ComponentProps<typeof LedgerCoverageNote>) {
  const { joined } = useRoomLink()
  return joined && <Note {...props} />
}
