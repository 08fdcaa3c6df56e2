import type { EncounterStatus } from '#model/records/encounters/kept-encounter.ts'

interface Row {
  code: string
  status: EncounterStatus
}

const isOpen = ({ status }: Row) => status === 'active' || status === 'review'

/** The one encounter of a place that is under way; nothing when there are several. */
export function singleOpenEncounter<T extends Row>(rows: readonly T[], code: string): T | null {
  const [only, another] = rows.filter((row) => row.code === code && isOpen(row))
  return only && !another ? only : null
}

/** What waits for the DM comes first, then the fights that go on. */
export function sortEncountersForReview<T extends Row>(rows: readonly T[]): T[] {
  const rank = ({ status }: Row) => (status === 'review' ? 0 : status === 'active' ? 1 : 2)
  return rows.toSorted((a, b) => rank(a) - rank(b))
}
