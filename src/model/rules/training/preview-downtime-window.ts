/*
 * Works out a downtime window without storing it: each character gets the same total of minutes,
 * and a part of it counts as committed for work elsewhere and for an away activity that is still
 * running. The downtime settings set the length of a training day and are also returned as
 * canonical text, for comparison later.
 */
import { canonicalJson } from '../../base/canonical-json.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { type DowntimeWindow, parseDowntimeActivities } from '../../records/finance/downtime-activities.ts'
import { parseFinance } from '../../records/finance/finance-state.ts'
import { campaignMinute, minutesOfDay } from '../finance/campaign-minute.ts'
import { characterPlacement } from '../party/character-placement.ts'
import { isExchangeTreasury } from '../party/party-funds.ts'

interface DowntimeWindowPreview {
  /** Tells the settings: other ones would give other hours. */
  before: string
  window: DowntimeWindow
}

/** Days that somebody works elsewhere, with fractions. */
interface WorkDays {
  readonly purseId: string
  readonly days: number
}

/** The hours that some days of downtime give every character, without those that are promised already. */
export function previewDowntimeWindow(
  table: CampaignTable,
  days: number,
  workDays: readonly WorkDays[] = [],
): DowntimeWindowPreview {
  const { settings } = parseDowntimeActivities(table.journal.downtimeActivities)
  const finance = parseFinance(table.journal.finance)
  const dayMinutes = settings.hoursPerDay * 60
  const totalMinutes = days * dayMinutes
  const characters = table.purses.filter(({ id, kind }) => kind === 'character' && !isExchangeTreasury(table, id))
  const budgets = characters.map((purse) => {
    const { downtime } = characterPlacement(table, purse)
    const awayMinutes = downtime ? downtime.finishMinute - campaignMinute(finance) : 0
    // An activity that is already over counts as no days, and one that outlasts the window counts
    // only as the window's length.
    const awayDays = Math.max(0, Math.min(days, awayMinutes / minutesOfDay))
    const worked = workDays.reduce((sum, each) => (each.purseId === purse.id ? sum + each.days : sum), 0)
    // With 8 hours a day, 10 days give 4800 minutes; 1.5 days of work and 2 days away commit 3.5 ×
    // 480 = 1680. Fractions round up, and the cap keeps overlapping work and absence from
    // exceeding the total.
    const committedMinutes = Math.min(totalMinutes, Math.ceil((worked + awayDays) * dayMinutes))
    return { purseId: purse.id, totalMinutes, committedMinutes }
  })
  const window = { id: 'preview', name: 'Downtime', fromDay: finance.day, days, settings, budgets }
  return { before: canonicalJson({ settings }), window }
}
