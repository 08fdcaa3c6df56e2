/*
 * Supplies the wording and the list of resolutions that the pool's views share. Each function
 * works only from the records it is given and keeps no state, so the same table gives the same
 * texts.
 */
import { findById } from '#model/base/index-of-id.ts'
import { firstName } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Holding } from '#model/records/items/holding.ts'
import type { ActivityEvent } from '#model/records/journal/activity-event.ts'
import type { LootResolution } from '#model/records/treasure/loot-resolution.ts'
import { encounterNameIn } from '#model/rules/treasure/encounter-pool.ts'
import { lootMethodLabels, rollerNames } from '#model/rules/treasure/pool-lots.ts'

/**
 * Journal entries keep only the id of a purse, so the fallback covers an id that the table doesn't
 * hold.
 */
export function purseNameOr({ purses }: Pick<CampaignTable, 'purses'>, purseId: string): string {
  return findById(purses, purseId)?.name ?? 'A character'
}

export const shortPurseName = (table: Pick<CampaignTable, 'purses'>, purseId: string): string =>
  firstName(purseNameOr(table, purseId), table.purses)

/** Where an item of the pool came from. */
export function lotOriginText({ journal }: CampaignTable, { id, pool }: Holding): string {
  if (pool?.source !== 'encounter') return 'Added by the DM'
  // The holding doesn't carry the encounter's name. It is read from the summary of the first
  // journal event that pooled this holding, so it depends on how that summary is worded; without
  // event or name, the general text is used.
  const event = journal.events.find(({ lootPool }) => lootPool?.holdingId === id)
  const name = event && encounterNameIn(event.summary)
  return name ? `From encounter: ${name}` : 'From an encounter award'
}

/**
 * Lets callers read the resolution without checking for it again.
 */
export type ResolutionEvent = ActivityEvent & { lootResolution: LootResolution }

/** What was handed out since the last session ended, the newest first. */
export function resolutionEvents({ journal }: Pick<CampaignTable, 'journal'>): ResolutionEvent[] {
  return journal.events
    .filter((event): event is ResolutionEvent => event.lootResolution !== undefined)
    .toSorted((a, b) => b.at - a.at)
}

/** "random among Need, then Greed · server rolls". */
export function methodText({ method, rolls }: LootResolution): string {
  // Without rolls this is undefined and is filtered out, leaving the method label alone with no
  // separator.
  const by = rolls === 'manual' ? 'Pen & Paper rolls entered by the DM' : rolls && `${rollerNames[rolls]} rolls`
  return [lootMethodLabels[method], by].filter(Boolean).join(' · ')
}
