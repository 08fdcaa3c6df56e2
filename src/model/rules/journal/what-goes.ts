import { coinsToCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { countOf } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { readMarket } from '../../records/places/market-state.ts'
import { readWorld } from '../../records/world/world-state.ts'
import { campaignQuests } from '../quests/quest-lists.ts'

type Find = (table: CampaignTable) => readonly unknown[] | undefined

/** What somebody may miss, the dearest first. */
const kinds = [
  [
    'character',
    'characters',
    ({ purses }) => purses.filter(({ kind, control }) => kind !== 'party' && control !== 'npc'),
  ],
  ['character sheet', 'character sheets', writtenSheets],
  ['party fund', 'party funds', ({ purses }) => purses.filter(({ kind }) => kind === 'party')],
  ['item', 'items', ({ holdings }) => holdings.filter(({ kind }) => kind !== 'property')],
  ['property', 'properties', ({ holdings }) => holdings.filter(({ kind }) => kind === 'property')],
  ['quest', 'quests', campaignQuests],
  ['map', 'maps', ({ journal }) => readWorld(journal.world).maps],
  ['person', 'people', ({ journal }) => readWorld(journal.world).npcs],
  ['faction', 'factions', ({ journal }) => journal.factions],
  ['place', 'places', ({ journal }) => readMarket(journal.market).locations],
  ['shop', 'shops', ({ shops }) => shops],
  ['thing on sale', 'things on sale', ({ stock }) => stock],
  ['loan', 'loans', ({ journal }) => journal.finance?.loans],
  ['page of the journal', 'pages of the journal', ({ journal }) => journal.entries],
  ['recorded session', 'recorded sessions', ({ journal }) => journal.sessions],
  ['handout', 'handouts', ({ handouts }) => handouts],
  ['message', 'messages', ({ notes }) => notes],
] as const satisfies readonly (readonly [thing: string, things: string, Find])[]

type Belonging = (typeof kinds)[number][0]
/** How many of each kind a question names already. */
export type Named = Partial<Record<Belonging, number>>

/** A new character begins with an empty sheet, which nobody misses. */
export function writtenSheets({ purses, sheets }: CampaignTable): readonly Purse[] {
  const imported = new Set(sheets.map(({ purseId }) => purseId))
  return purses.filter(({ id, sheet, sheetRevision }) => (sheet && sheetRevision !== 0) || imported.has(id))
}

const coinsOf = ({ purses }: CampaignTable) => purses.reduce((sum, { coins }) => sum + coinsToCopper(coins), 0)

/**
 * What a campaign has and won't have after a change, or all of it: “3 items, 1 quest and 12 gp”. Asked of the change
 * itself, no question before it forgets anything. What the question names by itself isn't listed again.
 */
export function whatGoes(before: CampaignTable, after?: CampaignTable, named: Named = {}): string[] {
  const parts = kinds.flatMap(([thing, things, find]: readonly [Belonging, string, Find]) => {
    const left = after ? (find(after)?.length ?? 0) : 0
    const lost = (find(before)?.length ?? 0) - left - (named[thing] ?? 0)
    return lost > 0 ? [countOf(lost, thing, things)] : []
  })
  const copper = coinsOf(before) - (after ? coinsOf(after) : 0)
  return copper > 0 ? [...parts, formatCopper(copper)] : parts
}
