import type { TableDraft } from '../../records/campaign-table.ts'

/** What is true in one of two campaigns that a player can't tell apart. */
export interface Truth {
  /** Any text that players must not read. */
  text: string
  /** Any amount that players must not learn. */
  copper: number
  /** Records that only one of the campaigns has: not even that there is something may show. */
  extra: boolean
}

/** Puts something into a campaign that Ana's player must not know. */
export type Secret = (draft: TableDraft, truth: Truth) => void
