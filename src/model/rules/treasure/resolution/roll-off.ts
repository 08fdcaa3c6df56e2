import { must } from '../../../base/refusal.ts'
import type { FavourTotals } from '../favour-totals.ts'

/** A character's d100 for a lot in one round of rolling, the first being 1; nothing while it isn't rolled. */
export type RollSource = (holdingId: string, purseId: string, round: number) => number | undefined

/** Who rolled what for a lot, and what is still to be rolled. */
export interface RollRecord {
  rolls: { purseId: string; d100: number[] }[]
  missing: { purseId: string; round: number }[]
  /** Whose tie was settled because they are behind. */
  favoured: string[]
}

const mostRounds = 20

interface RollOff {
  holdingId: string
  rollOf: RollSource
  record: RollRecord
  favour?: FavourTotals | undefined
}

/**
 * Gives one unit each to those who roll highest. Only who ties for the last units rolls again, or, with favour, gets one
 * for being further behind. Gives nothing while a roll is missing.
 */
export function rollForRemainder(
  group: readonly string[],
  units: number,
  rollOff: RollOff,
  round = 1,
): string[] | undefined {
  must(round <= mostRounds, 'Too many tied rolls. Resolve this item yourself.')
  const totals = new Map<string, number>()
  for (const purseId of group) {
    const total = rollOf(purseId, round, rollOff)
    if (total !== undefined) totals.set(purseId, total)
  }
  if (totals.size < group.length) return undefined

  const winners: string[] = []
  for (const total of new Set([...totals.values()].toSorted((a, b) => b - a))) {
    const tied = group.filter((purseId) => totals.get(purseId) === total)
    const open = units - winners.length
    if (tied.length <= open) {
      winners.push(...tied)
      continue
    }
    if (open === 0) break
    const settled = settleTie(tied, open, rollOff, round)
    return settled && [...winners, ...settled]
  }
  return winners
}

function rollOf(purseId: string, round: number, { holdingId, rollOf: source, record }: RollOff): number | undefined {
  const total = source(holdingId, purseId, round)
  if (total === undefined) {
    record.missing.push({ purseId, round })
    return undefined
  }
  must(Number.isInteger(total) && total >= 1 && total <= 100, 'Each d100 total must be a whole number from 1 to 100.')
  const rolled = record.rolls.find((entry) => entry.purseId === purseId)
  if (rolled) rolled.d100.push(total)
  else record.rolls.push({ purseId, d100: [total] })
  return total
}

function settleTie(tied: readonly string[], open: number, rollOff: RollOff, round: number): string[] | undefined {
  const { favour, record } = rollOff
  if (!favour) return rollForRemainder(tied, open, rollOff, round + 1)
  const received = (purseId: string) => favour.get(purseId) ?? 0
  const last = received(tied.toSorted((a, b) => received(a) - received(b))[open - 1] ?? '')
  const behind = tied.filter((purseId) => received(purseId) < last).toSorted((a, b) => received(a) - received(b))
  const level = tied.filter((purseId) => received(purseId) === last)
  record.favoured.push(...behind)
  if (behind.length + level.length === open) {
    record.favoured.push(...level)
    return [...behind, ...level]
  }
  const rest = rollForRemainder(level, open - behind.length, rollOff, round + 1)
  return rest && [...behind, ...rest]
}
