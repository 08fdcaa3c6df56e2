import type { CampaignTable } from '../records/campaign-table.ts'
import { isCharacterVisible } from '../rules/party/character-placement.ts'
import type { Viewer } from './viewing.ts'

/** A player acts and looks only through purses that exist and that players may know of. */
export function seatOf<A extends Viewer>(table: CampaignTable, actor: A): A {
  if (actor.role === 'dm') return actor
  const shown = (id: string) => table.purses.some((purse) => purse.id === id && isCharacterVisible(table, purse))
  return { ...actor, purseIds: actor.purseIds.filter(shown) }
}
