/*
 * Turns an awarded encounter into a journal note, once its status, receipt, date and quantities
 * have passed their checks. The text is put together from totals only.
 */
import { coinsToCopper } from '../../base/money/coins.ts'
import { countOf } from '../../base/text.ts'
import type { DeviceEncounter } from '../../records/encounters/kept-encounter.ts'

interface LootJournalNote {
  title: string
  text: string
  encounterId: string
  receiptId: string
}

/** What players may read of an award: neither names nor amounts, nor who received what. Null for none to tell of. */
export function encounterLootJournalNote({
  id,
  status,
  award,
  body,
}: Pick<DeviceEncounter, 'id' | 'status' | 'award' | 'body'>): LootJournalNote | null {
  const { receiptId = '', at = -1 } = award ?? {}
  const quantities = body.loot.map(({ quantity }) => quantity)
  const total = quantities.reduce((sum, quantity) => sum + quantity, 0)
  const isAwarded = status === 'awarded' && receiptId.trim() !== '' && receiptId.length <= 120
  // A missing award falls back to -1 and fails here. The Date check is needed because toISOString
  // throws on an integer beyond the range of dates, such as 9e15.
  const isDated = Number.isInteger(at) && at >= 0 && !Number.isNaN(new Date(at).valueOf())
  // An empty loot list passes with a total of 0, so an award of coins alone still gets its note.
  const isCounted = quantities.every((quantity) => Number.isInteger(quantity) && quantity >= 1)
  if (!isAwarded || !isDated || !isCounted || !Number.isSafeInteger(total)) return null
  const lines = [
    `A confirmed encounter loot award was recorded on ${new Date(at).toISOString()}.`,
    `Items awarded: ${total} across ${countOf(quantities.length, 'item entry', 'item entries')}.`,
    coinsToCopper(body.coins) > 0 ? 'Coins were awarded; who got how many is in the ledger.' : 'No coins were awarded.',
  ]
  return { title: 'Encounter loot awarded', text: lines.join('\n'), encounterId: id, receiptId }
}
