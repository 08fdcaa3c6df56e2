import { findById } from '../../base/index-of-id.ts'
import type { CampaignReport } from '../../records/journal/campaign-report.ts'
import type { Journal } from '../../records/journal/journal.ts'

/** So long a room may stay open after a session: what is archived when it closes is no evening of its own. */
const anHour = 3_600_000

/** What a room archived of evenings that were played though nobody had started a session. */
export const unnamedEvenings = ({ sessions, reports = [] }: Pick<Journal, 'sessions' | 'reports'>): CampaignReport[] =>
  reports.filter(({ id, at }, place) => !findById(sessions, id) && at - (reports[place - 1]?.at ?? -anHour) >= anHour)
