import type { CampaignTable } from '#model/records/campaign-table.ts'
import { itemsArea } from './items.ts'
import { mapsArea } from './maps.ts'
import { marketArea } from './market.ts'
import { peopleArea } from './people.ts'
import { questsArea } from './quests.ts'
import { referenceArea } from './reference.ts'
import type { VisibilityArea } from './visibility-area.ts'

/**
 * Everything that decides what players see of a campaign, by the same rules that `model/view/` asks. The counts are for the
 * DM alone.
 */
export function playerVisibilityAreas(table: CampaignTable, displayNote?: string): VisibilityArea[] {
  return [
    peopleArea(table),
    marketArea(table),
    mapsArea(table, displayNote),
    questsArea(table),
    itemsArea(table),
    referenceArea(table),
  ]
}
