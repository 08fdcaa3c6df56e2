import { formatCopper } from '../../base/money/money-text.ts'
import { readMoney } from '../../base/money/read-money.ts'
import { periodDays } from '../../records/fields.ts'
import type { BroughtByDays, DowntimeReceipt } from '../../records/finance/downtime-receipt.ts'
import type { ActivityEvent } from '../../records/journal/activity-event.ts'
import type { Journal } from '../../records/journal/journal.ts'
import type { PlaySession } from '../../records/journal/play-session.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { dailySummary } from '../ledger/daily-summary.ts'

/**
 * The days that passed since the last evening of play, those with which it ended among them. What passed while it was
 * played belongs to it, and says nothing of the time until the next one.
 */
export function daysSinceLastEvening({ finance, sessions }: Pick<Journal, 'finance' | 'sessions'>): DowntimeReceipt[] {
  const lastEnd = sessions.reduce((latest, { endedAt = Infinity }) => Math.max(latest, endedAt), 0)
  return (finance?.downtime ?? []).filter(({ appliedAt = -1 }) => appliedAt >= lastEnd)
}

/**
 * The days that belong to an evening: those that passed after the last one ended, and then those within it. Where one ends
 * as the next one begins, what passes in between has the time of both, and belongs to the next.
 */
export function daysOfSession(
  { finance, sessions }: Pick<Journal, 'finance' | 'sessions'>,
  { startedAt, endedAt = Infinity }: Pick<PlaySession, 'startedAt' | 'endedAt'>,
): { before: DowntimeReceipt[]; during: DowntimeReceipt[] } {
  const ends = sessions.flatMap((session) => session.endedAt ?? [])
  const lastEnd = ends.filter((end) => end <= startedAt).reduce((latest, end) => Math.max(latest, end), -1)
  const goesOver = sessions.some((next) => next.startedAt === endedAt)
  const passed = (isTheirs: (at: number) => boolean) =>
    (finance?.downtime ?? []).filter(({ appliedAt = -1 }) => isTheirs(appliedAt))
  return {
    before: passed((at) => at === startedAt || (at > lastEnd && at < startedAt)),
    during: passed((at) => at > startedAt && (at < endedAt || (at === endedAt && !goesOver))),
  }
}

/** So many of the latest periods tell by themselves what they brought: players may miss an evening or two. */
const keptPeriods = 5

/** Years at a large estate are told in part. */
const mostBrought = 200

/** A period that tells what it brought. */
export type ToldPeriod = Pick<DowntimeReceipt, 'id' | 'fromDay' | 'days'> & {
  brought: BroughtByDays
  appliedAt: number
}

export function toldPeriods({ downtime = [] }: { downtime?: readonly DowntimeReceipt[] } = {}): ToldPeriod[] {
  return downtime.flatMap(({ id, fromDay, days, appliedAt, brought }) => {
    if (!brought || appliedAt === undefined) return []
    const { fromDay: begin = fromDay } = brought
    return [{ id, fromDay: begin, days: fromDay + days - begin, appliedAt, brought }]
  })
}

/** Two periods, one right after the other: all coins of both, and what happened last. */
export function asOnePeriod({ fromDay, brought }: ToldPeriod, later: ToldPeriod): ToldPeriod {
  const { ledger, events } = later.brought
  return {
    ...later,
    fromDay,
    days: later.fromDay + later.days - fromDay,
    brought: {
      fromDay,
      ledger: summed([...ledger, ...brought.ledger]),
      events: lastProgress(events, brought.events).slice(0, mostBrought),
    },
  }
}

/** What a ship cost, or a debt grew by, on some days. What it comes to after them follows. Earlier days say “nothing to pay”. */
const grown = /(?<=: )(?:([\d,]+ [gsc]p(?:, \d [sc]p)*) (paid|interest)|no maintenance due|nothing to pay)(?=[;.])/

/** Of each ship, debt, order and journey, later days tell how it stands by now: earlier ones only add what it cost. */
function lastProgress(later: readonly ActivityEvent[], earlier: readonly ActivityEvent[]): ActivityEvent[] {
  const told = [...later]
  const others = earlier.filter(({ progressOf, summary }) => {
    const place = progressOf ? told.findLastIndex((event) => event.progressOf === progressOf) : -1
    const last = told[place]
    if (last) told[place] = { ...last, summary: withGrowth(last.summary, summary) }
    return !last
  })
  return [...told, ...others]
}

function withGrowth(later: string, earlier: string): string {
  const growth = grown.exec(earlier)
  if (!growth?.[1]) return later
  const sum = `${formatCopper(copperIn(growth[1]) + copperIn(grown.exec(later)?.[1] ?? ''))} ${growth[2]}`
  const name = earlier.slice(0, growth.index)
  return grown.test(later) ? later.replace(grown, () => sum) : later.replace(name, () => `${name}${sum}; `)
}

/** Reads a sum as `formatCopper` writes it. */
const copperIn = (text: string) => readMoney(text.replace(/,(?=\d)/g, ''), 'cp').copper ?? 0

/**
 * What earlier periods tell from now on, once another one joins them: nothing once an evening after them is over. Until
 * then its record and whoever was away need all of them, and a DM who lets single days pass has dozens. So of two
 * neighbours, the earlier one joins a later one that is as long: few are left, and they tell hardly more than was missed.
 */
export function earlierDays({
  finance,
  sessions,
}: Pick<Journal, 'finance' | 'sessions'>): ReadonlyMap<string, BroughtByDays | undefined> {
  const told = toldPeriods(finance)
  const changed = new Map<string, BroughtByDays | undefined>()
  while (told.length >= keptPeriods) {
    const [earlier, later] = told
    told.shift()
    if (!earlier || !later) break
    const isOver = sessions.some(({ endedAt = -1 }) => endedAt > earlier.appliedAt)
    const isApart = sessions.some(({ startedAt }) => startedAt > earlier.appliedAt && startedAt <= later.appliedAt)
    if (!isOver) {
      const joined = asOnePeriod(earlier, later)
      if (isApart || earlier.days > later.days || !periodDays.safeParse(joined.days).success) continue
      told[0] = joined
      changed.set(joined.id, joined.brought)
    }
    changed.set(earlier.id, undefined)
  }
  return changed
}

/** What some days wrote for players to read, without what only an undoing needs. */
export function broughtByDays(
  name: string,
  lines: readonly LedgerLine[],
  events: readonly ActivityEvent[],
): BroughtByDays {
  const told = lines.map(({ id, at, purseId, shopId, copper, transactionType, hiddenShop, ...line }) => {
    const summary = dailySummary(line.summary.replace(/^Finance: /, '').replace(`${name}: `, ''))
    const known = { ...(transactionType && { transactionType }), ...(hiddenShop && { hiddenShop }) }
    return { id, at, purseId, shopId, copper, summary, ...known }
  })
  return { ledger: summed(told), events: events.filter(({ dmOnly }) => !dmOnly).slice(0, mostBrought) }
}

/** How much an order of a property's manager bought or sold, as its line says. */
const unitsTraded = /(?<=^Property materials: |: (?:bought|sold) )\d+/

/** Each kind of movement once: of goods with all their units, or two barrels would seem to bring what fifty did. */
function summed(lines: readonly LedgerLine[]): LedgerLine[] {
  const sums = new Map<string, LedgerLine>()
  for (const line of lines) {
    const { purseId, shopId, summary, transactionType } = line
    const isTrade = transactionType === 'purchase' || transactionType === 'sale'
    const key = JSON.stringify([purseId, shopId, isTrade ? summary.replace(unitsTraded, '') : summary])
    const { copper = 0, summary: earlier = '' } = sums.get(key) ?? {}
    const addUnits = (units: string) => String(Number(units) + Number(unitsTraded.exec(earlier)?.[0] ?? 0))
    sums.set(key, {
      ...line,
      copper: line.copper + copper,
      summary: isTrade ? summary.replace(unitsTraded, addUnits) : summary,
    })
  }
  return [...sums.values()].slice(0, mostBrought)
}
