import type { Secret } from './secret.ts'

/** An ended session that everybody may read, and one that only another seat may. */
export const archivedSecrets: Secret = (draft, { text }) => {
  const snapshot = JSON.stringify(draft)
  draft.journal.reports = [
    { id: 'p1', name: 'First evening', at: 5, snapshot },
    { id: 'p2', name: text, at: 6, seatIds: ['another'], snapshot },
  ]
}
