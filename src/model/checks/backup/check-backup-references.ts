/*
 * Follows the ids by which a backup's records name each other. What is still in use must find its
 * target, or the first gap throws; what is only history adds a warning to the list that is
 * returned. Locations come first, then owners, shops and books, then history, and finance last.
 */
import { must } from '../../base/refusal.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { assertPropertyLocations, assertShopLocations } from '../world/assert-locations.ts'

interface LibraryReferences {
  readonly books: readonly { readonly id: string }[]
  readonly articles: readonly { readonly bookId: string }[]
}

/**
 * Refuses a backup whose records name others that it lacks. History that outlived its purse stays, and comes back as
 * warnings.
 */
export function checkBackupReferences(table: CampaignTable, { books, articles }: LibraryReferences): string[] {
  assertShopLocations(table)
  assertPropertyLocations(table)
  const idsOf = (records: readonly { readonly id: string }[]) => new Set(records.map((record) => record.id))
  const [purses, holdings, shops, bookIds] = [table.purses, table.holdings, table.shops, books].map(idsOf)
  // The set may be undefined only for the type's sake, as reading a mapped array by position can't
  // promise an entry.
  const mustExist = (ids: ReadonlySet<string> | undefined, id: string, reference: string) =>
    must(ids?.has(id), `The backup has a missing ${reference} reference. The current campaign was not changed.`)

  for (const { purseId } of table.holdings) mustExist(purses, purseId, 'holding owner')
  for (const { shopId } of table.stock) mustExist(shops, shopId, 'stock shop')
  for (const { bookId } of articles) mustExist(bookIds, bookId, 'article book')

  const warnings: string[] = []
  for (const { purseId } of table.sheets)
    if (!purses?.has(purseId)) warnings.push(`Retained imported character history for removed account ${purseId}.`)
  // One warning per request, so two requests of the same removed purse give the same sentence
  // twice.
  for (const { purseId } of [...table.loans, ...table.journal.requests])
    if (!purses?.has(purseId)) warnings.push(`Retained financial request history for removed account ${purseId}.`)

  const { loans = [], rules = [] } = table.journal.finance ?? {}
  for (const { principal, interest, purseId, lenderId } of loans) {
    // Interest counts too: with principal 0 and interest 3 the loan is still open and needs its
    // borrower.
    if (principal + interest <= 0) continue
    mustExist(purses, purseId, 'borrower')
    if (lenderId) mustExist(purses, lenderId, 'lender')
  }
  for (const { active, arrears, purseId, holdingId } of rules) {
    // A paused rule that still has arrears needs its purse, but its holding is no longer looked
    // up.
    if (!active && arrears <= 0) continue
    mustExist(purses, purseId, 'finance account')
    // A missing holding only warns, unlike a missing purse, so the backup can still be restored.
    if (active && holdingId && !holdings?.has(holdingId))
      warnings.push(
        `Retained finance agreement for missing inventory source ${holdingId}. Update or pause it before settlement.`,
      )
  }
  return warnings
}
