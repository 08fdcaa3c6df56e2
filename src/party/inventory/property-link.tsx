import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { looksAfter } from '#model/rules/estates/storage-access.ts'
import { propertyAnchorId } from '#shell/links/anchors.ts'
import { TextLink } from '#shell/links/text-link.tsx'

/** Where goods lie that nobody carries. Their owner may have been shut out since, as by pirates who took the ship. */
export function PropertyLink({ propertyId }: Pick<NonNullable<Holding['custody']>, 'propertyId'>) {
  const seat = useSeat()
  const isOpen = useLedgerValue((table) => looksAfter(table, seat, findById(table.holdings, propertyId)))
  if (!isOpen) return 'at a property that is closed to you: ask your DM'
  return <TextLink href={`/features/properties#${propertyAnchorId(propertyId)}`}>View property</TextLink>
}
