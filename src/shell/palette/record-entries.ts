import { groupBy } from '#model/base/group-by.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { remembered } from '#model/base/remembered.ts'
import { plainText } from '#model/base/search.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import type { JournalEntry } from '#model/records/journal/journal-entry.ts'
import { type Handout, readHandouts } from '#model/records/notes/handout.ts'
import { readServices } from '#model/records/places/services-state.ts'
import type { Shop } from '#model/records/shops/shop.ts'
import type { StockLine } from '#model/records/shops/stock-line.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { threadHref } from '#model/rules/answers/people-answers.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import { visibleJournalEntries } from '#model/rules/journal/journal-entries.ts'
import { stockOfShop } from '#model/rules/market/stock-of-shop.ts'
import { placeLabel, questGiverName } from '#model/rules/quests/quest-labels.ts'
import { campaignQuests } from '#model/rules/quests/quest-lists.ts'
import { offeredServices, serviceNames } from '#model/rules/services/offered-services.ts'
import { formatDay } from '#platform/format-moment.ts'
import type { Seat } from '#storage/device/seat.ts'
import type { CatalogItem } from '#storage/rules/catalog-item.ts'
import { holdingAnchorId } from '../links/anchors.ts'
import { handoutAnchorId } from '../links/handout-anchor.ts'
import { journalEntryHref } from '../links/journal-anchors.ts'
import { hrefOfRecordKey, libraryRecordHref, libraryRecordKey } from '../links/library-record-href.ts'
import { campaignRecords } from '../records/campaign-records.ts'
import type { LibraryRecord } from '../records/library-record.ts'
import { listEntries } from '../records/list-entries.ts'
import { packRecords } from '../records/pack-records.ts'
import type { PaletteEntry } from './palette-entry.ts'

/** One entry for all that a purse holds of the same name and notes: each of two letters says something else. */
const items = listEntries(
  function* seen([{ purses, holdings }, { role, purseIds }]: [CampaignTable, Seat]) {
    const isOpen = ({ id, kind }: Purse) => role === 'dm' || kind === 'party' || purseIds.includes(id)
    const owners = new Map(purses.filter(isOpen).map(({ id, name }) => [id, { name, listed: new Set<string>() }]))
    for (const holding of holdings) {
      const owner = owners.get(holding.purseId)
      if (!owner || holding.kind === 'property' || holding.quantity === 0) continue
      const shown = role === 'dm' ? holding : toldHolding(holding)
      const text = `${shown.name} ${shown.notes}`.toLowerCase()
      if (owner.listed.has(text)) continue
      owner.listed.add(text)
      yield [shown, owner.name] as const
    }
  },
  ({ id, name, notes, unidentified }, owner): PaletteEntry => ({
    id: `item:${id}`,
    group: 'Records',
    label: name,
    hint: `Item · ${owner}`,
    href: `/party?section=funds#${holdingAnchorId(id)}`,
    keywords: `item inventory ${notes}`,
    // Players speak of it by this name, and the DM looks for it.
    called: unidentified?.name ?? '',
  }),
)

const quests = listEntries(
  (table: CampaignTable) =>
    campaignQuests(table).map((quest) => {
      const places = quest.locationIds.map((id) => placeLabel(table, id)).join('\n')
      return [quest, questGiverName(table, quest), places] as const
    }),
  ({ id, title, summary, objectives, rewardText = '', dmNotes = '', log }, giver = '', places = ''): PaletteEntry => ({
    id: `quest:${id}`,
    group: 'Records',
    label: title,
    hint: 'Quest',
    href: `/features/quests?quest=${encodeURIComponent(id)}`,
    keywords: [giver, places, summary, rewardText, dmNotes, ...[...objectives, ...log].map(({ text }) => text)].join(
      '\n',
    ),
  }),
)

/** What people of the world told somebody, for coins or in a talk: later, nobody knows who it was. */
const talks = listEntries(
  function* seen({ purses, journal }: CampaignTable) {
    const names = new Map(purses.map(({ id, name }) => [id, name]))
    for (const thread of readWorld(journal.world).conversations) {
      const npc = names.get(thread.npcId)
      // What was said to somebody who was removed is shown nowhere.
      if (npc !== undefined) yield [thread, npc, names.get(thread.purseId)] as const
    }
  },
  (thread, npc, character = 'Somebody'): PaletteEntry => ({
    id: `talk:${thread.id}`,
    group: 'Records',
    label: `${npc} and ${character}`,
    hint: 'Conversation',
    href: threadHref(thread),
    keywords: thread.messages.map(({ text }) => text).join('\n'),
  }),
)

/** What people tell for coins, for the DM who no longer knows who it was. */
const rumours = listEntries(
  function* seen({ journal }: CampaignTable) {
    for (const provider of readServices(journal.services).providers)
      for (const rumour of provider.rumours ?? []) yield [rumour, provider] as const
  },
  ({ id, teaser, text = '' }, provider): PaletteEntry => ({
    id: `rumour:${provider.id}:${id}`,
    group: 'Records',
    label: teaser,
    hint: `Rumour · ${provider.name}`,
    href: `/shop/${encodeURIComponent(provider.shopId)}#services`,
    keywords: text,
  }),
)

const events = listEntries(
  (table: CampaignTable) => (table.journal.marketEvents ?? []).map((event) => [event] as const),
  ({ id, name, startDay, note = '' }): PaletteEntry => ({
    id: `event:${id}`,
    group: 'Records',
    label: name,
    hint: `Market event · day ${startDay}`,
    href: '/features/financial#market-events',
    keywords: note,
  }),
)

const pages = listEntries(
  (entries: readonly JournalEntry[]) => entries.map((entry) => [entry] as const),
  ({ id, at, title, text }): PaletteEntry => ({
    id: `page:${id}`,
    group: 'Records',
    label: title,
    // Many recaps are called "Recap".
    hint: `Journal · ${formatDay(at)}`,
    href: journalEntryHref(id),
    keywords: text,
    at,
  }),
)

const factions = listEntries(
  function* seen(known: readonly Faction[]) {
    for (const faction of known) if (!faction.deleted) yield [faction] as const
  },
  ({ id, name, description, note }): PaletteEntry => ({
    id: `faction:${id}`,
    group: 'Records',
    label: name,
    hint: 'Faction',
    href: `/features/factions?faction=${encodeURIComponent(id)}`,
    keywords: `${description} ${note ?? ''}`,
  }),
)

const handouts = listEntries(
  (shared: readonly Handout[]) => shared.map((handout) => [handout] as const),
  ({ id, title, text }): PaletteEntry => ({
    id: `handout:${id}`,
    group: 'Records',
    label: title,
    hint: 'Handout',
    href: `/library#${handoutAnchorId(id)}`,
    keywords: text,
  }),
)

/** Every town has a general store, and every map its trap: namesakes say where they are. */
function* eachRecord(found: readonly LibraryRecord[]) {
  const titleOf = ({ kind, name }: LibraryRecord) => `${kind} ${plainText(name)}`
  const titles = found.map(titleOf)
  const once = new Set(titles)
  const twice = new Set(titles.filter((title) => !once.delete(title)))
  for (const record of found) {
    const where = record.fields.find(([label]) => label === 'Location' || label === 'Map')?.[1]
    yield [record, twice.has(titleOf(record)) && where ? ` · ${where}` : ''] as const
  }
}

const entryOfRecord = (
  { key, name, kind, fields, screen }: LibraryRecord,
  where: string,
  about = '',
): PaletteEntry => ({
  id: key,
  group: 'Records',
  label: name,
  hint: (kind === 'Location' ? 'Place' : kind) + where,
  href: screen ?? hrefOfRecordKey(key),
  // All entries of a pack thank the same people, at length.
  keywords: [...fields.map(([label, value]) => (label === 'Attribution' ? '' : value)), about].join('\n'),
})

const namesOf = remembered((lines: readonly StockLine[]) => lines.map(({ name }) => name).join('\n'))

/**
 * Somebody is often remembered by their scar, a place by what happened there, and a shop by what one gets there. Many players
 * note on their sheet whom they met.
 */
const records = listEntries(
  function* seen([found, table]: [LibraryRecord[], CampaignTable]) {
    const services = groupBy(offeredServices(table), ({ shopId }) => shopId)
    const waresOf = ({ id }: Shop) =>
      `${namesOf(stockOfShop(table.stock, id))}\n${serviceNames(services.get(id) ?? [])}`
    const more = new Map([
      ...table.shops.map((shop) => [libraryRecordKey('shop', shop.id), waresOf(shop)] as const),
      ...table.purses.map(({ id, sheet }) => [libraryRecordKey('character', id), sheet?.notes ?? ''] as const),
    ])
    for (const [record, where] of eachRecord(found)) yield [record, where, more.get(record.key) ?? ''] as const
  },
  (record, where, more) => entryOfRecord(record, where, `${record.description}\n${more}`),
)

/** By name only: the texts of whole books would answer every word. */
const packs = listEntries(eachRecord, (record, where) => entryOfRecord(record, where))

/** What a thing costs is asked in the middle of a fight: the answer stands in the list itself. */
export const goodsEntries = listEntries(
  (catalog: readonly CatalogItem[]) => catalog.map((item) => [item] as const),
  ({ id, name, notes, category, service, baseCopper }): PaletteEntry => ({
    id: `good:${id}`,
    group: 'Records',
    label: name,
    hint: `${service ? 'Service' : 'Item'} · ${formatCopper(baseCopper)}`,
    href: libraryRecordHref('catalog', id),
    keywords: `${category}\n${notes}`,
  }),
)

/** What the palette finds of the campaign itself. */
export function recordEntries(table: CampaignTable, seat: Seat): PaletteEntry[] {
  const found = campaignRecords(table, seat)
  const people = new Set(found.filter(({ kind }) => kind === 'NPC').map(({ key }) => key))
  // Somebody whom the DM plays has a sheet as well: one entry stands for both.
  const isTwice = ({ kind, key }: LibraryRecord) => kind === 'Character' && people.has(key.replace('character', 'npc'))
  const written = visibleJournalEntries(table.journal.entries ?? [], seat)
  return [
    ...records([found.filter((record) => !isTwice(record)), table]),
    ...packs(packRecords(table, seat)),
    ...quests(table),
    ...talks(table),
    ...(seat.role === 'dm' ? [...rumours(table), ...events(table)] : []),
    ...pages(written),
    ...factions(table.journal.factions ?? []),
    ...handouts(readHandouts(table.handouts)),
    ...items([table, seat]),
  ]
}
