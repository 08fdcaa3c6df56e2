/*
 * Turns the pooled part of an encounter's loot into the records to be written: holdings, ledger
 * lines, events and a single note to the party. The holdings are built from the loot itself, and
 * the rest from what toldHolding makes of them, so a new text here must use the told version too.
 * Nothing is stored; the caller gets all records together, or null. The wording of an event
 * matters beyond display, as encounterNameIn reads the encounter's name back out of it.
 */
import { derivedId } from '../../base/derived-id.ts'
import { must, refuse } from '../../base/refusal.ts'
import { countOf, cutText, joinNames } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import type { ChatNote } from '../../records/notes/chat-note.ts'
import { itemDetails } from '../items/item-details.ts'
import { toldHolding } from '../items/told-holding.ts'
import { partyFundIds } from '../party/party-funds.ts'
import { poolFundFor } from './pool-lots.ts'

/** Something that an encounter leaves behind, and where it goes. */
type EncounterLoot = Pick<
  Holding,
  'name' | 'quantity' | 'unitCopper' | 'notes' | 'category' | 'unidentified' | 'uses' | 'requiresAttunement'
> & { pool?: boolean | undefined; purseId?: string | undefined }

interface PoolAward {
  fundId?: string | undefined
  receiptId: string
  encounterId: string
  encounterName: string
  at: number
}

interface PooledLoot {
  fundId: string
  holdings: Holding[]
  ledger: LedgerLine[]
  events: ActivityEvent[]
  note: ChatNote
}

/** What lies there after a fight, as somebody holds it. */
export function lootAsItem(line: EncounterLoot): Omit<Holding, 'id' | 'purseId'> {
  const { name, quantity, unitCopper, notes, category } = line
  return { name, kind: 'item', quantity, unitCopper, notes, ...(category && { category }), ...itemDetails(line) }
}

/**
 * What an encounter's award writes for the things that go into the treasure pool; null when none does. The holdings keep
 * the truth about unidentified items, everything else tells what players know.
 */
export function encounterLootToPool(
  table: CampaignTable,
  loot: readonly EncounterLoot[],
  { fundId: chosen, receiptId, encounterId, encounterName, at }: PoolAward,
): PooledLoot | null {
  const pooled = loot.filter(({ pool }) => pool)
  if (pooled.length === 0) return null
  // Without a chosen fund this passes, and poolFundFor picks one below.
  must(!chosen || partyFundIds(table).has(chosen), 'Choose an existing party fund for the treasure pool.')
  const fundId = poolFundFor(table, chosen) ?? refuse('Add a party fund before sending items to the treasure pool.')
  // A pooled item belongs to the fund, so a line that also names a purse is refused rather than
  // guessed at.
  must(!pooled.some(({ purseId }) => purseId), 'A treasure-pool item has no other recipient.')

  const holdings = pooled.map((line, index): Holding => {
    const pool = { at, source: 'encounter', encounterId, receiptId } as const
    // The index counts the pooled lines only: if the second and fourth lines of the loot are
    // pooled, they get 0 and 1. Another order would give the items other ids.
    const id = derivedId(receiptId, `-pool-${index}`)
    // The pool details come last, so they win over anything of that name in the spread before
    // them.
    return { id, purseId: fundId, ...lootAsItem(line), pool }
  })
  const shown = holdings.map((holding) => toldHolding(holding))
  // A ledger line has the same id as its holding, and an event derives its own from that. The
  // copper is 0 because goods move no money; their told value stands in the loot part.
  return {
    fundId,
    holdings,
    ledger: shown.map(({ id, name, quantity, unitCopper }) => ({
      id,
      at,
      purseId: fundId,
      shopId: null,
      summary: `Encounter loot to the treasure pool: ${quantity} × ${name} (${encounterName})`,
      copper: 0,
      transactionType: 'adjustment',
      loot: { id: receiptId, holdingId: id, role: 'added', quantity, unitCopper },
    })),
    events: shown.map(({ id, name, quantity }) => ({
      id: derivedId(id, '-event'),
      at,
      kind: 'management',
      purseId: fundId,
      summary: cutText(`${addedFrom}${encounterName}: ${name} × ${quantity}`, 500),
      lootPool: { holdingId: id, name: cutText(name, 200), quantity, pooled: true, source: 'encounter', receiptId },
    })),
    note: {
      id: derivedId(receiptId, '-pool-note'),
      at,
      from: 'dm',
      to: 'party',
      purseId: fundId,
      text: noteText(shown, encounterName),
    },
  }
}

/**
 * Written into each event and looked for by encounterNameIn: with another wording, it would no
 * longer find the name in events that were saved before.
 */
const addedFrom = 'Added to the treasure pool from '

/** Which encounter an item of the pool came from, as the event of its coming tells it. */
export function encounterNameIn(summary: string): string | undefined {
  // The last colon counts, since an encounter's name may have one too: "Ambush: Part 2: Rope × 1"
  // after the prefix gives "Ambush: Part 2".
  const end = summary.lastIndexOf(': ')
  return summary.startsWith(addedFrom) && end > 0 ? summary.slice(addedFrom.length, end) : undefined
}

function noteText(shown: readonly Holding[], encounterName: string): string {
  const hint = 'in the treasure pool. Mark Need, Greed or Pass on Party → Pool.'
  const items = joinNames(shown.map(({ name, quantity }) => (quantity > 1 ? `${name} × ${quantity}` : name)))
  // Singular only for a single piece: one line of 3 torches still reads "are".
  const isOne = shown.length === 1 && shown[0]?.quantity === 1
  const text = `${items} from ${encounterName} ${isOne ? 'is' : 'are'} ${hint}`
  // A long list gives way to the number of lines, and the encounter's name is cut on its own,
  // because cutting the whole text would lose the hint at its end.
  return text.length <= 500
    ? text
    : `${countOf(shown.length, 'item')} from ${cutText(encounterName, 200)} ${isOne ? 'is' : 'are'} ${hint}`
}
