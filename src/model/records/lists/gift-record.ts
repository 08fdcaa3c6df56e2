import { formatCopper } from '../../base/money/money-text.ts'
import type { z } from '../../base/schema.ts'
import { holdingSchema } from '../items/holding.ts'
import { fieldsOf, listIn, textOf, timeOf } from './stored-list.ts'

/** Goods on their way to another holder. They get their id there, and nobody wears them or is attuned to them yet. */
export const giftPortionSchema = holdingSchema
  .omit({ id: true, purseId: true, attuned: true, equipped: true })
  .extend({ notes: holdingSchema.shape.notes.optional() })

export type GiftPortion = z.infer<typeof giftPortionSchema>

/** What a player gave away on a device of their own; the DM's device hands it over. */
export interface GiftRecord {
  /** The command that gave it. */
  id: string
  at: number
  fromId: string
  toId: string
  fromName: string
  toName: string
  copper: number
  holding: GiftPortion | null
}

export function readGiftRecords(stored: unknown): GiftRecord[] {
  return listIn(stored, 'gifts').flatMap((entry): GiftRecord[] => {
    const names = {
      fromId: textOf(entry['fromId']),
      toId: textOf(entry['toId']),
      fromName: textOf(entry['fromName']),
      toName: textOf(entry['toName']),
    }
    const [id, copper] = [textOf(entry['id']), Number(entry['copper'])]
    const isWhole = id && Object.values(names).every(Boolean) && Number.isFinite(copper) && copper >= 0
    if (!isWhole) return []
    const holding = readPortion(entry['holding'])
    return [{ id, at: timeOf(entry['at']), ...names, copper: Math.round(copper), holding }]
  })
}

function readPortion(value: unknown): GiftPortion | null {
  const stored = fieldsOf(value)
  if (!stored) return null
  const quantity = Math.floor(Number(stored['quantity']))
  const unitCopper = Math.round(Number(stored['unitCopper']))
  const { data } = giftPortionSchema.safeParse({ ...stored, quantity, unitCopper })
  return data && data.quantity >= 1 ? data : null
}

/** "5 gp and 2 Torch". */
export function giftItemsText({ copper, holding }: Pick<GiftRecord, 'copper' | 'holding'>): string {
  const parts = [copper > 0 && formatCopper(copper), holding && `${holding.quantity} ${holding.name}`]
  return parts.filter(Boolean).join(' and ')
}

export function giftSentence(gift: Pick<GiftRecord, 'fromName' | 'toName' | 'copper' | 'holding'>): string {
  return `${gift.fromName} gave ${gift.toName} ${giftItemsText(gift)}.`
}
