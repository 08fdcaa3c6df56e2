/*
 * Strikes characters and shops that a command took away from the property and fleet records: who
 * has access, who is assigned to open jobs and which shops are postal offices. The ids of all of
 * them are collected in one set first, and each list that names one is then filtered in a draft.
 * If nobody is gone, the same table comes back.
 */
import { createDraft, finishDraft } from '../../base/draft.ts'
import { listChange } from '../../base/list-change.ts'
import { isCharacter } from '../../checks/estates/property-index.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { isOpenRecord } from '../../rules/estates/list-room.ts'
import { goneFrom } from '../../base/gone-from.ts'

/** Whoever is gone works nowhere and is let in nowhere, and a shop that is gone takes no letters. */
export function forgetAtProperties(after: CampaignTable, { before }: CommandRun): CampaignTable {
  const { propertyOperations: operations, fleet } = after.journal
  if (!operations && !fleet) return after
  const gone = new Set([...formerCharacters(before, after), ...goneFrom(before.shops, after.shops)])
  if (gone.size === 0) return after

  const draft = createDraft(after) as TableDraft
  const { propertyOperations, fleet: ships } = draft.journal
  const stays = (id: string) => !gone.has(id)
  for (const record of [...(propertyOperations?.sites ?? []), ...(ships?.facilities ?? [])])
    if (!record.accessPurseIds.every(stays)) record.accessPurseIds = record.accessPurseIds.filter(stays)
  // Jobs that are no longer open keep their assignments, even of somebody who is gone.
  for (const job of propertyOperations?.jobs.filter((job) => isOpenRecord('jobs', job)) ?? [])
    if (!job.assignments.every(({ purseId }) => stays(purseId)))
      job.assignments = job.assignments.filter(({ purseId }) => stays(purseId))
  const postal = propertyOperations?.postal
  if (postal && !postal.offices.every(({ shopId }) => stays(shopId)))
    postal.offices = postal.offices.filter(({ shopId }) => stays(shopId))
  return finishDraft(draft) as CampaignTable
}

/** Who was a character of the party or the world, and is none any more. */
function formerCharacters(before: CampaignTable, after: CampaignTable): string[] {
  // Whether a purse is a character can depend on the people of the world as well. If that list
  // changed, an untouched purse may have stopped being one, so every earlier purse is asked;
  // otherwise the changed ones will do.
  const isSameWorld = before.journal.world?.npcs === after.journal.world?.npcs
  const changed = isSameWorld ? listChange(before.purses, after.purses).removed : before.purses
  // A purse that still exists but is no character any more counts as gone here, too.
  return changed.flatMap(({ id }) => (isCharacter(before, id) && !isCharacter(after, id) ? id : []))
}
