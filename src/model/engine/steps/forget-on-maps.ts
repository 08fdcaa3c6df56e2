import { createDraft, finishDraft } from '../../base/draft.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import type { MapRecord } from '../../records/world/map-record.ts'
import type { MapToken } from '../../records/world/map-token.ts'
import { goneFrom } from './gone-from.ts'

/**
 * A character whose purse is gone stands on no map, moves nobody there and has no view of it. A room gets only the purse's
 * end from a change by hand, and couldn't go on with the rest.
 */
export function forgetOnMaps(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const maps = after.journal.world?.maps
  if (!maps?.length || after.purses === before.purses) return after
  const gone = goneFrom(before.purses, after.purses)
  if (gone.size === 0) return after

  const isGone = ({ kind, entityId = '' }: MapToken) => kind === 'character' && gone.has(entityId)
  const isMovedByGone = ({ controllerPurseIds }: MapToken) => controllerPurseIds?.some((id) => gone.has(id))
  const views = new Set([...gone].map((id) => `purse:${id}`))
  const speaksOfGone = ({ tokens, tabletop }: MapRecord) =>
    tokens?.some((token) => isGone(token) || isMovedByGone(token)) ||
    tabletop?.frames.some(({ audience }) => views.has(audience))

  const draft = createDraft(after) as TableDraft
  for (const [place, map] of maps.entries()) {
    const changed = speaksOfGone(map) ? draft.journal.world?.maps[place] : undefined
    if (!changed) continue
    if (changed.tokens) changed.tokens = changed.tokens.filter((token) => !isGone(token))
    for (const token of changed.tokens ?? [])
      if (isMovedByGone(token)) token.controllerPurseIds = token.controllerPurseIds?.filter((id) => !gone.has(id))
    if (changed.tabletop)
      changed.tabletop.frames = changed.tabletop.frames.filter(({ audience }) => !views.has(audience))
  }
  return finishDraft(draft) as CampaignTable
}
