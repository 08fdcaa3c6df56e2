import type { CampaignTable } from '../../../records/campaign-table.ts'
import { readTradeEconomy } from '../../../records/trade/trade-economy.ts'
import { readPastSeasons } from '../../../records/trade/past-season.ts'

/** A quarter of a year. */
const seasonDays = 90

/** Whether the campaign's prices turn with its seasons. */
export function hasTradeSeasons({ journal }: CampaignTable): boolean {
  return readTradeEconomy(journal.tradeEconomy).settings.enabled
}

/** Whether the present season is over once these days have passed. */
export function isSeasonDue({ journal }: CampaignTable, days: number): boolean {
  const begun = readPastSeasons(journal.pastSeasons ?? []).at(-1)?.day ?? 0
  return (journal.finance?.day ?? 0) + days - begun >= seasonDays
}

/** Whether these days bring a new season unless the DM says otherwise: what they chose last, or what is due. */
export function bringsSeason(table: CampaignTable, days: number): boolean {
  return hasTradeSeasons(table) && (table.journal.downtimePrompt?.advanceSeason ?? isSeasonDue(table, days))
}
