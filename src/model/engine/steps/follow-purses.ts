import { createDraft, finishDraft } from '../../base/draft.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'

/** A character of the DM's is both a purse and a person of the world: both go by the purse's name and portrait. */
export function nameNpcsByTheirPurses(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const npcs = after.journal.world?.npcs
  if (!npcs?.length || (after.purses === before.purses && npcs === before.journal.world?.npcs)) return after
  const purses = new Map(after.purses.map((purse) => [purse.id, purse]))
  const isStale = (npc: (typeof npcs)[number]) => {
    const purse = purses.get(npc.id)
    return purse !== undefined && (purse.name !== npc.name || purse.portrait !== npc.portrait)
  }
  if (!npcs.some(isStale)) return after
  const draft = createDraft(after) as TableDraft
  for (const [place, npc] of npcs.entries()) {
    const [purse, changed] = [purses.get(npc.id), draft.journal.world?.npcs[place]]
    if (!purse || !changed || !isStale(npc)) continue
    changed.name = purse.name
    if (purse.portrait === undefined) delete changed.portrait
    else changed.portrait = purse.portrait
  }
  return finishDraft(draft) as CampaignTable
}
