import { derivedId } from '../../base/derived-id.ts'
import { cutText } from '../../base/text.ts'
import type { TableDraft } from '../../records/campaign-table.ts'
import type { Holding } from '../../records/items/holding.ts'

/** Tells the players what an item truly is; `by` names who found it out, if somebody of the world did. */
export function identifyHolding(draft: TableDraft, holding: Holding, commandId: string, at: number, by?: string): void {
  const cover = holding.unidentified
  if (!cover) return
  delete holding.unidentified
  draft.journal.events.push({
    id: derivedId(commandId, '-identified'),
    at,
    kind: 'management',
    purseId: holding.purseId,
    summary: cutText(`Identified${by ? ` by ${by}` : ''}: ${cover.name} is ${holding.name}`, 500),
  })
}
