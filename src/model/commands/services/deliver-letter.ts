import { derivedId } from '../../base/derived-id.ts'
import type { ServiceOrder } from '../../records/places/service-order.ts'
import type { CommandContext } from '../command-context.ts'
import { writeThread } from '../npcs/write-thread.ts'

/** Puts a letter into what its writer and its recipient have said to each other, once. */
export function deliverLetter(context: CommandContext, { id, purseId, terms }: ServiceOrder): void {
  if (!terms.letter) return
  const { recipientNpcId: npcId, text } = terms.letter
  const message = { id: derivedId(id, '-letter'), author: 'character', text, at: context.now } as const
  writeThread(context, { npcId, purseId }, message)
}
