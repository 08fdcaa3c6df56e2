/*
 * Keeps what players read from giving away unidentified items. `uncoverTold` lifts the cover from
 * what they have come to know, `recordEndedIdentities` preserves the ids of lots that shrank or
 * went, and `redactNewRecords` rewrites the new entries of the ledger, the events and the service
 * orders. The last two start from the lots that changed, taken as they were before the command.
 * Each returns the same table if it has nothing to do.
 */
import { derivedId } from '../../base/derived-id.ts'
import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById, indexOfId } from '../../base/index-of-id.ts'
import { listChange } from '../../base/list-change.ts'
import { settledWhole } from '../../base/settled.ts'
import { cutText } from '../../base/text.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import {
  identityIndex,
  sameUnidentifiedLot,
  unidentifiedHoldings,
  withoutToldIds,
} from '../../rules/items/identity-index.ts'
import { redactUnidentified } from '../../rules/items/redact-unidentified.ts'

/**
 * The latest ids win: with 48 known and 4 more, the first 2 are dropped.
 */
const maxCoverIds = 50

/** The unidentified items that aren't what they were: there may be thousands of others. */
function changedLots(before: CampaignTable, after: CampaignTable): readonly Holding[] {
  // `removed` has the earlier state of a holding that was changed as well as those that are gone,
  // so callers still have to look whether a lot is there.
  return unidentifiedHoldings(listChange(before.holdings, after.holdings).removed)
}

/** However players came to know an item, nothing covers it any more. */
export function uncoverTold(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const holdings = after.holdings === before.holdings ? after.holdings : withoutToldIds(after.holdings)
  return holdings === after.holdings ? after : { ...after, holdings }
}

/** An unidentified item that was split up, joined to another or let go stays covered in all that was written of it. */
export function recordEndedIdentities(after: CampaignTable, { before, command, now }: CommandRun): CampaignTable {
  // A lot that is gone counts as -1 and not 0, so that even one with a quantity of 0 has shrunk.
  const quantityNow = (id: string) => findById(after.holdings, id)?.quantity ?? -1
  const shrunk = changedLots(before, after).filter((lot) => quantityNow(lot.id) < lot.quantity)
  if (shrunk.length === 0) return after

  const draft = createDraft(after) as TableDraft
  const merged = new Set<Holding>()
  for (const lot of unidentifiedHoldings(after.holdings)) {
    // Only a lot that is new with this command takes over ids. One that was there before doesn't,
    // even if it grew, and a source that vanished into it gets an event below.
    if (indexOfId(before.holdings, lot.id) >= 0) continue
    const sources = shrunk.filter((source) => sameUnidentifiedLot(source, lot))
    const cover = draft.holdings[indexOfId(after.holdings, lot.id)]?.unidentified
    if (!cover || sources.length === 0) continue
    // The ids a source had taken over itself go along, so the cover holds through several splits
    // and joins in a row.
    const ids = sources.flatMap((source) => [source.id, ...(source.unidentified?.ids ?? [])])
    cover.ids = [...new Set([...(cover.ids ?? []), ...ids])].slice(-maxCoverIds)
    for (const source of sources) merged.add(source)
  }

  const told = listChange(before.journal.events, after.journal.events).added
  for (const lot of shrunk) {
    const cover = lot.unidentified
    // A lot that only got smaller still covers itself, and a merged one lives on in the new lot's
    // cover. An event is left for those that are gone without either.
    if (!cover || merged.has(lot) || indexOfId(after.holdings, lot.id) >= 0) continue
    // The command may have recorded this end itself.
    if (told.some(({ identityEnded }) => identityEnded?.holdingIds.includes(lot.id))) continue
    // The id comes from the command and the lot, so several lots ended by one command get
    // different ones. The summary has the real name next to the one players saw, which is why it
    // is for the DM only.
    draft.journal.events.push({
      id: derivedId(command.id, `-identity-${lot.id}`),
      at: now,
      kind: 'management',
      dmOnly: true,
      purseId: lot.purseId,
      summary: cutText(`An unidentified item left the inventory: ${lot.name} (players saw ${cover.name})`, 500),
      identityEnded: {
        // What is still there covers itself, until players know it.
        holdingIds: [lot.id, ...(cover.ids ?? []).filter((id) => indexOfId(after.holdings, id) < 0)],
        unitCopper: lot.unitCopper,
        ...(cover.value !== undefined && { value: cover.value }),
      },
    })
  }
  return finishDraft(draft) as CampaignTable
}

/** What this command wrote for players to read tells of unidentified items only what they may know. */
export function redactNewRecords(after: CampaignTable, { before }: CommandRun): CampaignTable {
  // Records of this command may well speak of an item that it took away, and the holdings of
  // `after` can't tell what that was.
  const gone = changedLots(before, after).filter((lot) => indexOfId(after.holdings, lot.id) < 0)
  const there = identityIndex(after.holdings)
  // What is still there comes last and so wins where both have the same key.
  const index = gone.length === 0 ? there : new Map([...identityIndex(gone), ...there])
  if (index.size === 0) return after

  const redacted = <T extends { readonly id: string }>(old: readonly T[], list: readonly T[]): readonly T[] => {
    // `added` also has older records that were changed. Those are sorted out by their id, so only
    // what this command wrote is redacted.
    const isNew = new Set(listChange(old, list).added.filter(({ id }) => indexOfId(old, id) < 0))
    if (isNew.size === 0) return list
    // Records for the DM only keep the full text, such as the events about ended identities.
    const isToCover = (record: T) => isNew.has(record) && !('dmOnly' in record && record.dmOnly)
    const shown = list.map((record) => (isToCover(record) ? redactUnidentified(record, index) : record))
    return settledWhole(shown, list)
  }
  const ledger = redacted(before.ledger, after.ledger)
  const events = redacted(before.journal.events, after.journal.events)
  const { services } = after.journal
  // Without services this stays undefined, and the result below gets no such field. If there were
  // none before, every order counts as new.
  const orders = services && redacted(before.journal.services?.orders ?? [], services.orders)
  if (ledger === after.ledger && events === after.journal.events && orders === services?.orders) return after
  return {
    ...after,
    ledger,
    journal: {
      ...after.journal,
      events: [...events],
      ...(services && orders && { services: { ...services, orders: [...orders] } }),
    },
  }
}
