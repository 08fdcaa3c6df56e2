/*
 * Works a player's report into the campaign and returns the new table with the longer lists of
 * gifts and sales already handed over. It first narrows the report to its own purses and to
 * entries that are still new, then builds the lists of the table from what remains. Reported
 * purses take only what a player may set, their holdings are replaced as a whole, and shop stock
 * can only shrink. Nothing is written here: a broken rule throws before a table is returned, and
 * the caller stores the result.
 */
import { sameCanonical } from '#model/base/canonical-json.ts'
import { maxCopper } from '#model/base/money/coins.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { joinedRolls } from '#model/rules/characters/character-rolls.ts'
import { awardSheet } from '#model/rules/characters/character-sheet-view.ts'
import { mayEditSheetField } from '#model/rules/characters/may-edit-sheet-field.ts'
import { withoutLocked } from '#model/rules/characters/sheet-locks.ts'
import { readPropertyOperations } from '#model/records/estates/property-operations.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { GiftRecord } from '#model/records/lists/gift-record.ts'
import { mergeImportedSheets } from '#model/records/lists/imported-sheets.ts'
import { mergeRequestRecords } from '#model/records/lists/loan-record.ts'
import { mergeMessages } from '#model/records/notes/chat-note.ts'
import { applyCoverEdit } from '#model/rules/items/cover-edit.ts'
import { randomId } from '#contract/cryptography.ts'
import type { ActivityReport } from './activity-report.ts'
import { coinsAfter } from '#model/base/money/pay-coins.ts'

/** The gifts and purchases that were handed over already, whatever report brings them again. */
interface SeenActivity {
  gifts: readonly string[]
  sales: readonly string[]
}

/** The campaign with what a player did on a device of their own. Only purses that the DM reviewed are touched. */
export function mergeActivityReport(
  table: CampaignTable,
  report: ActivityReport,
  seen: SeenActivity,
): { table: CampaignTable; seen: SeenActivity } {
  // A purse counts only if the report both carries it and names it in `purseIds`. `isReporter` and
  // `own` rest on this map, so the lists below are measured the same way.
  const reported = new Map(
    report.purses.filter(({ id }) => report.purseIds.includes(id)).map((purse) => [purse.id, purse]),
  )
  const isReporter = (purseId: string) => reported.has(purseId)
  const own = <T extends { purseId: string }>(records: readonly T[] = []) =>
    records.filter(({ purseId }) => isReporter(purseId))
  const knownLines = new Set(table.ledger.map(({ id }) => id))
  // A line whose id is in the ledger already is left out, and so it doesn't move a merchant's
  // money a second time either.
  const newLines = own(report.ledger).filter(({ id }) => !knownLines.has(id))
  // A gift needs a reported giver, an id not handed over before and a receiver that exists in this
  // campaign.
  const gifts = (report.gifts ?? []).filter(
    ({ id, fromId, toId }) =>
      isReporter(fromId) && !seen.gifts.includes(id) && table.purses.some((purse) => purse.id === toId),
  )
  const sales = own(report.sales).filter(({ id }) => !seen.sales.includes(id))
  const shelves = new Map(report.stock.map(({ id, quantity }) => [id, quantity]))

  // Holdings of reported purses are taken out and put back from the report, so what the player
  // sold or used up disappears. A given item gets a new id for its receiver, and the blank `notes`
  // stand first so that the gift's own notes replace them.
  const merged: CampaignTable = {
    ...table,
    purses: withGifts(
      table.purses.map((purse) => withReported(table, purse, reported.get(purse.id))),
      gifts,
    ),
    holdings: [
      ...table.holdings.filter(({ purseId }) => !isReporter(purseId)),
      ...reportedHoldings(table, report, isReporter),
      ...gifts.flatMap(({ toId, holding }) =>
        holding ? [{ notes: '', ...holding, id: randomId(), purseId: toId }] : [],
      ),
    ],
    shops: table.shops.map((shop) => {
      // `copper` is seen from the player's purse: a sale to the merchant is positive and lowers
      // the merchant's money, a purchase is negative and raises it. With 500 in the merchant's
      // purse, lines of 120 and -20 make 100 and leave 400.
      const paid = newLines.filter(({ shopId }) => shopId === shop.id).reduce((sum, { copper }) => sum + copper, 0)
      if (shop.merchantPurse === undefined || paid === 0) return shop
      const merchantPurse = shop.merchantPurse - paid
      must(
        Number.isSafeInteger(merchantPurse) && merchantPurse >= 0 && merchantPurse <= maxCopper,
        "Conflict: a merchant can't afford the sales in this report. No report changes were imported.",
      )
      return { ...shop, merchantPurse }
    }),
    stock: table.stock.map((line) => {
      // With 8 here and 5 in the report, 5 remain; with 4 here and 5 in the report, it stays at 4.
      // A line the report doesn't mention counts as null and keeps its quantity.
      const quantity = lesser(line.quantity, shelves.get(line.id) ?? null)
      return quantity === line.quantity ? line : { ...line, quantity }
    }),
    ledger: [...table.ledger, ...newLines],
    listings: table.listings.map((listing) => {
      // Sales of 3 and 4 from a listing of 10 leave 3, with 0 as the lowest result. A listing with
      // a null quantity stays as it is.
      const sold = sales
        .filter(({ listingId }) => listingId === listing.id)
        .reduce((sum, sale) => sum + sale.quantity, 0)
      return sold === 0 || listing.quantity === null
        ? listing
        : { ...listing, quantity: Math.max(0, listing.quantity - sold) }
    }),
    loans: mergeRequestRecords(table.loans, own(report.loans), true),
    sheets: mergeImportedSheets(table.sheets, own(report.sheets)),
    // The DM has what others wrote, and nobody writes in another's name.
    notes: mergeMessages(
      table.notes,
      own(report.notes).filter(({ from }) => from === 'player'),
    ),
  }
  const idsOf = (records: readonly { id: string }[]) => records.map(({ id }) => id)
  // The ids of what was merged now follow those known before. The caller must keep these lists and
  // pass them in next time, or the same gifts and sales would count again.
  return {
    table: merged,
    seen: { gifts: [...seen.gifts, ...idsOf(gifts)], sales: [...seen.sales, ...idsOf(sales)] },
  }
}

/** The DM agrees to the coins; the others follow the sheet, as far as it is open to its player. */
const setByPlayer = ['coins', 'name', 'portrait', 'sheetRevision'] as const

/** A purse with what its player may change of it. All else only the DM decides, or the campaign itself notes. */
function withReported(table: CampaignTable, purse: Purse, reported: Purse | undefined): Purse {
  if (!reported) return purse
  const next: Record<string, unknown> = { ...purse }
  for (const name of setByPlayer) {
    // Skipped before the test for undefined, so that a locked name or portrait is neither replaced
    // nor removed.
    if ((name === 'name' || name === 'portrait') && !mayEditSheetField(purse, name)) continue
    // A field missing from the report is removed here as well: a portrait that the player took
    // away doesn't stay behind.
    if (reported[name] === undefined) delete next[name]
    else next[name] = reported[name]
  }
  // Judged by the purse as the DM has it, so locks changed in the report itself have no say. A
  // report without a sheet leaves the stored one in place.
  if (reported.sheet) next['sheet'] = withoutLocked(purse, { role: 'player' }, awardSheet(table, purse), reported.sheet)
  // Joined instead of replaced, since both sides may have rolls of their own.
  if (purse.rolls || reported.rolls) next['rolls'] = joinedRolls(purse, reported)
  return next as unknown as Purse
}

function withGifts(purses: readonly Purse[], gifts: readonly GiftRecord[]): Purse[] {
  return purses.map((purse) => {
    // Gifts to one purse are added up first: 50 and 30 are paid in as 80. Gifts that bring only
    // items sum to 0 and leave the purse untouched.
    const given = gifts.filter(({ toId }) => toId === purse.id).reduce((sum, { copper }) => sum + copper, 0)
    const tooMuch =
      'Conflict: a gift in this report would take a purse past the largest supported balance. No report changes were imported.'
    return given === 0 ? purse : { ...purse, coins: coinsAfter(purse.coins, given, tooMuch) }
  })
}

function reportedHoldings(
  { holdings, journal }: CampaignTable,
  report: ActivityReport,
  isReporter: (purseId: string) => boolean,
): Holding[] {
  const known = new Map(holdings.map((holding) => [holding.id, holding]))
  const sites = new Set(readPropertyOperations(journal.propertyOperations).sites.map((site) => site.propertyId))
  // The known place is put back before the comparison below, so that a place the player's device
  // didn't know isn't taken for a change.
  const own = report.holdings.filter(({ purseId }) => isReporter(purseId)).map((holding) => atItsPlace(holding, known))
  const brought = new Map(own.map((holding) => [holding.id, holding]))
  for (const holding of holdings) {
    // A holding in custody, reserved or with property operations must come back exactly as it is.
    // One that the report leaves out is compared with null and so counts as changed.
    const isBound = holding.custody || holding.reservedFor || sites.has(holding.id)
    must(
      !isBound || !isReporter(holding.purseId) || sameCanonical(holding, brought.get(holding.id) ?? null),
      'This report changes property storage or an operating holding. Use the current Property controls and shared commands so its contents and agreements remain intact.',
    )
  }
  return own.map((holding) => {
    const held = known.get(holding.id)
    // A known id must belong to one of the reported purses, so goods may move between these but
    // not be taken from others. An id new to the campaign passes.
    must(!held || isReporter(held.purseId), 'This report changes an item another character holds. Nothing was changed.')
    // While the DM's record is unidentified it stays the base, and the report's version is only
    // applied to it as a cover edit. The new owner is set separately.
    if (held?.unidentified) return { ...applyCoverEdit(held, holding), purseId: holding.purseId }
    // Reached only when the DM's record has no `unidentified` part, so one that comes with the
    // report is dropped.
    const { unidentified: _, ...plain } = holding
    return plain
  })
}

/** Players' devices know few places, and players move no houses. */
function atItsPlace(holding: Holding, known: ReadonlyMap<string, Holding>): Holding {
  // A place recorded here wins over the report's. A new holding, or one without a recorded place,
  // keeps what the report says.
  const locationId = known.get(holding.id)?.locationId
  return locationId === undefined ? holding : { ...holding, locationId }
}

/** The smaller of two quantities, where null never runs out. */
function lesser(a: number | null, b: number | null): number | null {
  // With one null the other number is the limit: null and 5 give 5. Two nulls stay null, and 0 is
  // kept as a real quantity, because `??` passes over null but not over 0.
  if (a === null || b === null) return a ?? b
  return Math.min(a, b)
}
