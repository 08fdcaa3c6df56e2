import { derivedId } from '../../base/derived-id.ts'
import type { TableDraft } from '../../records/campaign-table.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import { writeThread } from '../npcs/write-thread.ts'

/** Puts a letter into what its writer and its recipient have said to each other, once. */
export function deliverLetter(draft: TableDraft, { id, purseId, terms }: ServiceOrder, at: number): void {
  if (!terms.letter) return
  const { recipientNpcId: npcId, text } = terms.letter
  writeThread(draft, { npcId, purseId }, { id: derivedId(id, '-letter'), author: 'character', text, at })
}
