/*
 * Turns an unknown server answer into a checked total and writes copper amounts as gold. A bad
 * total throws, while a bad time or scope merely becomes null.
 */
import { isRecord } from '#model/base/is-record.ts'

/** What all shared campaigns together have spent. */
export interface SiteSpending {
  spentCopper: number
  /** When it was counted. */
  asOf: number | null
  scope: 'current-shared-campaigns' | null
}

export function parseSiteSpending(answer: unknown): SiteSpending {
  const { metrics, asOf, scope } = isRecord(answer) ? answer : {}
  const spentCopper = isRecord(metrics) ? metrics['spentCopper'] : undefined
  if (!isWhole(spentCopper)) throw new Error('Invalid total')
  // Without the date check, a number too large for a Date would pass and make `toISOString` throw
  // when the total is drawn.
  const isMoment = isWhole(asOf) && asOf > 0 && !Number.isNaN(new Date(asOf).getTime())
  return {
    spentCopper,
    asOf: isMoment ? asOf : null,
    scope: scope === 'current-shared-campaigns' ? scope : null,
  }
}

/** Copper as gold pieces, written alike for everybody. */
export function formatSpentGold(copper: number): string {
  if (!isWhole(copper)) throw new Error('Invalid total')
  const gold = Math.floor(copper / 100).toLocaleString('en-US')
  const rest = copper % 100
  // For 1,234,505 copper the rest 5 is padded to '05', giving 12,345.05; a rest of 60 loses its
  // zero and gives .6.
  return rest === 0 ? gold : `${gold}.${rest.toString().padStart(2, '0').replace(/0$/, '')}`
}

function isWhole(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0
}
