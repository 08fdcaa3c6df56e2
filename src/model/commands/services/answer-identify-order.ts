/*
 * Delivers the NPC's answer to the customer's thread and keeps it on the order, then marks the
 * item in question as identified if it is still there.
 */
import { derivedId } from '../../base/derived-id.ts'
import type { ServiceOrder, ServiceReveal } from '../../records/places/service-order.ts'
import { identifyHolding } from '../../rules/items/identify-holding.ts'
import type { CommandContext } from '../command-context.ts'
import { writeThread } from '../npcs/write-thread.ts'
import { clockOf } from './services.ts'

/** An NPC tells a customer what an item truly is. */
export function answerIdentifyOrder(context: CommandContext, order: ServiceOrder, answer: ServiceReveal): void {
  const { draft, now: at } = context
  const { id, purseId, terms } = order
  const { npcId, npcName, item } = terms
  const { text, appendToNotes, rename } = answer
  writeThread(context, { npcId, purseId }, { id: derivedId(id, '-answer'), author: 'npc', text, at })
  order.reveal = answer
  const holding = item && context.find('holdings', item.holdingId)
  // Without an item, or once its holding is gone, the message and the stored answer still stand.
  if (!holding) return
  identifyHolding(draft, holding, id, at, npcName)
  const found = `Day ${clockOf(context).day} · identified by ${npcName}: ${text}`
  // Dropping empty notes first avoids a blank line above the finding.
  if (appendToNotes) holding.notes = [holding.notes, found].filter(Boolean).join('\n')
  if (rename) holding.name = rename
}
