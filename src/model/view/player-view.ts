import { findById } from '../base/index-of-id.ts'
import { remembered } from '../base/remembered.ts'
import { sameParts } from '../base/same-parts.ts'
import { settledWhole } from '../base/settled.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { CampaignReport } from '../records/journal/campaign-report.ts'
import { type Journal, newSections, readJournal } from '../records/journal/journal.ts'
import type { ChatNote } from '../records/notes/chat-note.ts'
import { canSeeNote } from '../rules/journal/can-see-note.ts'
import { isCharacterVisible } from '../rules/party/character-placement.ts'
import { assemble, type PartsOf } from './assemble.ts'
import { covered, coveredEach } from './covers.ts'
import { forPlayers } from './for-players.ts'
import { shownHoldings } from './goods/holdings.ts'
import { shownListings, shownShops } from './goods/shops.ts'
import { shownStock } from './goods/stock.ts'
import { dmEntries } from './history/entries.ts'
import { shownLedger } from './history/ledger.ts'
import { archivedReportFor } from './history/archived-report.ts'
import { archiveReading, archivesBy } from './history/reports.ts'
import { playerSections } from './journal-view.ts'
import { isOwnRequest } from './own-orders.ts'
import { openSheets } from './people/open-sheets.ts'
import { shownPurseIds, shownPurses, withoutEditBaseline } from './people/purses.ts'
import type { ArchiveSource } from './history/shown-reports.ts'
import { shownLocationIds, shownMarket } from './places.ts'
import { shownServices } from './services.ts'
import { ownPurses } from './setting.ts'
import { seatKey, type Viewer, type Viewing, type ViewOptions, type ViewPart, viewPart, viewingOf } from './viewing.ts'

/** Whose character the DM has hidden or removed still reads what was written to them, and what the DM tells them since. */
const shownNotes = viewPart(
  (viewing) => [viewing.table.notes, viewing.actor],
  (notes, actor) => notes.filter((note) => canSeeNote(note, actor)),
)

const withoutSeat = remembered(({ seatId: _, ...told }: ChatNote): ChatNote => told)
const withoutRecipientSeat = remembered(({ recipientSeatId: _, ...told }: ChatNote): ChatNote => told)

/**
 * What others told the party as a character that somebody plays by now stays theirs. Of a private talk, the reader's own
 * side is the DM's to know: a device looks at what it got once more, and then nothing hides it. The other one says whether
 * an answer would still reach the same player.
 */
const toldNotes = viewPart(
  (viewing) => [shownNotes(viewing), viewing.actor],
  (notes, { id, purseIds }) =>
    notes.map((note) => {
      const { to, purseId, seatId, recipientSeatId } = note
      if (to === 'party' ? seatId === id : purseIds.includes(purseId)) return seatId ? withoutSeat(note) : note
      return recipientSeatId ? withoutRecipientSeat(note) : note
    }),
)

const ownLoans = viewPart(
  (viewing) => [viewing.table.loans, isOwnRequest(viewing)],
  (loans, isOwn) => loans.filter(isOwn),
)

const ownSheets = viewPart(
  (viewing) => [viewing.table.sheets, ownPurses(viewing), openSheets(viewing)],
  (sheets, own, open) => sheets.filter(({ purseId }) => own.has(purseId) && open.has(purseId)),
)

const archives = archivesBy((table, actor, options) => playerView(table, actor, options))

const wholeStores: Omit<PartsOf<CampaignTable>, 'purses' | 'notes' | 'journal'> = {
  holdings: ({ table }) => table.holdings,
  shops: ({ table }) => table.shops,
  stock: ({ table }) => table.stock,
  ledger: ({ table }) => table.ledger,
  listings: ({ table }) => table.listings,
  loans: ({ table }) => table.loans,
  sheets: ({ table }) => table.sheets,
  // What the DM hands out is for everybody to read.
  handouts: ({ table }) => table.handouts,
  realm: ({ table }) => table.realm,
}

/** Goods and properties, with their place only where players know it: a device refuses a copy that names any other. */
const placedHoldings = viewPart(
  (viewing) => [shownHoldings(viewing), shownLocationIds(viewing)],
  (holdings, places) =>
    holdings.map((holding) => {
      const { locationId, ...rest } = holding
      return locationId === undefined || places.has(locationId) ? holding : rest
    }),
)

const playerStores = forPlayers({
  purses: covered(shownPurses),
  holdings: covered(placedHoldings),
  shops: shownShops,
  stock: shownStock,
  ledger: covered(shownLedger),
  listings: shownListings,
  loans: ownLoans,
  realm: wholeStores.realm,
})

const playerTable = assemble<CampaignTable>({
  ...playerStores,
  // Written for whoever reads them: nothing in them is the DM's alone.
  sheets: ownSheets,
  handouts: wholeStores.handouts,
  notes: toldNotes,
  journal: assemble<Journal>(withoutNew({ ...forPlayers(coveredEach(playerSections)), reports: archives.shown })),
})

/** Leaves out each section that says nothing yet: its being there would tell players of something that they don't see. */
function withoutNew(parts: PartsOf<Journal>): PartsOf<Journal> {
  const entries = Object.entries<ViewPart<unknown>>(parts).map(([name, part]) => {
    const empty = newSections[name as keyof typeof newSections]
    const said = (value: unknown) => (sameParts(value, empty) ? undefined : value)
    return [name, viewPart((viewing) => [part(viewing)], said)]
  })
  return Object.fromEntries(entries) as PartsOf<Journal>
}

/** The DM reads everything but what players keep to themselves. */
const dmTable = assemble<CampaignTable>({
  ...wholeStores,
  purses: viewPart(
    ({ table }) => [table.purses],
    (purses) => purses.map(withoutEditBaseline),
  ),
  notes: shownNotes,
  journal: viewPart(
    (viewing) => [viewing.table.journal, dmEntries(viewing), archives.shown(viewing)],
    (journal, entries, reports): Journal => ({
      ...journal,
      ...(entries && { entries }),
      ...(reports && { reports }),
    }),
    settledWhole,
  ),
})

const views = remembered((_table: CampaignTable) => new Map<string, CampaignTable>())

/**
 * The campaign as one seat may know it. It shares with the campaign, and with the view before it, every record that
 * hides nothing and every section that didn't change.
 */
export function playerView(table: CampaignTable, actor: Viewer, options: ViewOptions = {}): CampaignTable {
  const known = views(table)
  const key = seatKey(actor, options)
  const earlier = known.get(key)
  if (earlier) return earlier
  const viewing = wholeViewing(table, actor, options)
  const view = actor.role === 'dm' ? dmTable(viewing) : playerTable(viewing)
  known.set(key, view)
  return view
}

const completed = remembered((table: CampaignTable) => ({ ...table, journal: readJournal(table.journal) }))

const wholeViewing = (table: CampaignTable, actor: Viewer, options: ViewOptions) =>
  viewingOf(completed(table), actor, options)

/** Gives an ended session, whose text was kept elsewhere until now, as one seat may read it. */
export function archiveReaderOf(table: CampaignTable, actor: Viewer, options: ViewOptions) {
  return archives.read(wholeViewing(table, actor, options))
}

/** A seat's report once more, where only its source is. */
export function reportFromSource({ report, reader, knownItems }: ArchiveSource): CampaignReport {
  const known = new Set(knownItems)
  return archivedReportFor(playerView, report, reader)({ has: (id) => known.has(id), ids: () => knownItems })
}

/** Another one as soon as this seat would read any ended session in another way. */
export function archiveReadingOf(table: CampaignTable, actor: Viewer, options: ViewOptions): string {
  return archiveReading(wholeViewing(table, actor, options))
}

type ShownList = 'holdings' | 'places' | 'providers'

const shownLists: Record<ShownList, (viewing: Viewing) => readonly { readonly id: string }[] | undefined> = {
  holdings: shownHoldings,
  places: (viewing) => shownMarket(viewing)?.locations,
  providers: (viewing) => shownServices(viewing)?.providers,
}

/** Whether somebody sees a record at all, whoever's it is. The DM sees also what isn't there. */
export function isShown(table: CampaignTable, actor: Viewer, list: ShownList, id: string): boolean {
  return actor.role === 'dm' || findById(shownLists[list](viewingOf(table, actor)) ?? [], id) !== undefined
}

/**
 * Whether somebody may deal with a purse by its name. On a copy that is a player's view already (`quick`), everybody
 * who is shown can be dealt with.
 */
export function isDirectoryVisible(table: CampaignTable, actor: Viewer, purseId: string, quick = false): boolean {
  const purse = findById(table.purses, purseId)
  if (actor.role === 'dm') return purse !== undefined
  if (!purse || !isCharacterVisible(table, purse)) return false
  return quick || shownPurseIds(viewingOf(table, actor, { directory: true })).has(purseId)
}
