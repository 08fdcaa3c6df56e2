import { findById } from '../../base/index-of-id.ts'
import { signedMoney } from '../../base/money/money-text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import { asOnePeriod, type ToldPeriod, toldPeriods } from '../finance/passed-days.ts'
import { journeysOf } from '../travel/journeys.ts'

/** Days that passed, as a player reads of them. */
interface DaysNews {
  id: string
  days: number
  fromDay: number
  /** What they brought and cost, and what was finished or arrived. */
  lines: string[]
}

/** How an arrival ends that the DM hadn't confirmed yet. */
const arrivalWaits = /; waiting for the DM to move the (?:party|group) in$/

/** What the latest days brought a player, out of the player's own copy. Those that they `missed` are told as one. */
export function daysNews(
  { purses, journal }: Pick<CampaignTable, 'purses' | 'journal'>,
  missed?: ReadonlySet<string>,
): DaysNews[] {
  const periods = toldPeriods(journal.finance)
  const isWaiting = journeysOf({ journal }).some(({ status }) => status === 'arrived')
  return (missed ? joined(periods.filter(({ id }) => missed.has(id))) : periods).map(
    ({ id, days, fromDay, brought }) => {
      const moved = brought.ledger.filter(({ copper }) => copper !== 0)
      const owners = purses.filter(({ id: purseId }) => moved.some((line) => line.purseId === purseId))
      // What the party's fund got isn't the player's own, and two characters may pay the same.
      const isTold = owners.length > 1 || owners[0]?.kind === 'party'
      const money = moved.map(({ purseId, summary, copper }) => {
        const owner = isTold && findById(owners, purseId)
        return `${owner ? `${owner.name} · ` : ''}${summary.replace(/\.$/, '')}: ${signedMoney(copper)}`
      })
      const happened = brought.events.map(({ summary }) =>
        summary.replace('; aboard characters and cargo retained', '').replace(isWaiting ? '' : arrivalWaits, ''),
      )
      return { id, days, fromDay, lines: [...money, ...happened] }
    },
  )
}

/** Only an evening keeps them apart: its own days were played. */
function joined(periods: readonly ToldPeriod[]): ToldPeriod[] {
  return periods.reduce<ToldPeriod[]>((told, period) => {
    const last = told.at(-1)
    const isNext = last && last.fromDay + last.days === period.fromDay
    return isNext ? [...told.slice(0, -1), asOnePeriod(last, period)] : [...told, period]
  }, [])
}
