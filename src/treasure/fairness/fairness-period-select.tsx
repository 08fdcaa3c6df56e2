/*
 * Offers the periods a standing can be shown for and reports the key of the one picked. The list
 * opens with the whole campaign, goes on with the numbered sessions and ends with the time between
 * sessions where such a period exists. The choice itself stays with the parent, which hands the
 * new one back inside the standing.
 */
import { countOf } from '#model/base/text.ts'
import type { LootPeriod } from '#model/rules/treasure/fairness/loot-periods.ts'
import { betweenSessions } from '#model/rules/treasure/fairness/loot-periods.ts'
import { type FairnessStanding, wholeCampaign } from '#model/rules/treasure/fairness/standing.ts'
import { Select } from '#ui/controls/select.tsx'

const unavailableTexts = {
  unreadable: ' (cannot be read)',
  'not-seated': ' (not available to you)',
  online: ' (not loaded yet)',
} as const

function periodText({ number, live, unavailable }: LootPeriod): string {
  return `Session ${number}${live ? ' (in progress)' : ''}${unavailable ? unavailableTexts[unavailable] : ''}`
}

interface FairnessPeriodSelectProps {
  standing: FairnessStanding
  onPeriod: (key: string) => void
}

export function FairnessPeriodSelect({ standing, onPeriod }: FairnessPeriodSelectProps) {
  const { periods, period, fromSession, sessionCount } = standing
  // Periods without a number drop out here, and the order is turned round: 1, 2, 3 becomes 3, 2,
  // 1. toReversed makes a copy, so the standing keeps its own order.
  const sessions = periods.filter(({ number }) => number !== null).toReversed()
  return (
    <Select
      aria-label="Period"
      options={[
        {
          value: wholeCampaign,
          label: `Campaign to date · ${fromSession === null ? countOf(sessionCount, 'session') : `from Session ${fromSession}`}`,
        },
        ...sessions.map((session) => ({
          value: session.key,
          label: periodText(session),
          disabled: session.unavailable !== undefined,
        })),
        periods.some(({ key }) => key === betweenSessions) && { value: betweenSessions, label: 'Between sessions' },
      ]}
      value={period}
      onChange={onPeriod}
    />
  )
}
