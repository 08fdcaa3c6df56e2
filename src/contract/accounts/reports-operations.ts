import { z } from '#model/base/schema.ts'
import { counter } from '#model/records/fields.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type BugArea, bugAreas, bugPriorities, type BugPriority, bugStatuses, type BugStatus } from '../bug-reports.ts'
import { type Operations, takes } from '../operation.ts'

/** An ended session of a shared campaign. Lists have it without its content. */
export interface AccountReport {
  id: string
  name: string
  at: number
  code: string
  /** The campaign's name. */
  campaign: string
  deferred?: true
  snapshot?: CampaignTable
  /** Its content doesn't read. */
  error?: string
}

const code = z.string().max(12).optional()
const recordsInput = z.object({ code, id: z.string().max(150).optional(), after: code })

const diagnostic = z.string().max(400).optional()

const bugReportInput = z.object({
  title: z.string().trim().min(1, 'Give the report a title.').max(120),
  area: z.enum(bugAreas),
  description: z.string().trim().min(1, 'Say what went wrong.').max(4000),
  steps: z.string().max(4000),
  expected: z.string().max(2000),
  diagnostics: z.object({ appVersion: diagnostic, platform: diagnostic, browser: diagnostic, viewport: diagnostic }),
  /** Tells a repeated request from a new report. */
  requestKey: z.string().regex(/^[A-Za-z0-9-]{16,80}$/),
})

/** The device that a report was written on, as far as its member chose to tell. */
export type DeviceDetails = z.output<typeof bugReportInput>['diagnostics']

const listInput = z.object({
  scope: z.enum(['mine', 'all']).default('mine'),
  status: z.enum(['all', ...bugStatuses]).default('all'),
  offset: z.coerce.number().int().min(0).max(1_000_000).default(0),
})

const reportId = z.string().max(150)

const updateInput = z.object({
  id: reportId,
  status: z.enum(bugStatuses),
  priority: z.enum(bugPriorities),
  response: z.string().max(2000),
  revision: counter,
})

export interface BugReportItem {
  id: string
  title: string
  status: BugStatus
  priority: BugPriority
  created_at: number
}

export interface BugReportDetails extends BugReportItem {
  area: BugArea
  updated_at: number
  description: string
  steps: string
  expected: string
  diagnostics: DeviceDetails
  /** What the reporter reads. */
  response: string
  revision: number
  /** Newest first. */
  history: Pick<BugReportDetails, 'created_at' | 'status' | 'priority' | 'response'>[]
}

/** Ended sessions, and what members report as broken. */
export const reportOperations = {
  /**
   * All ended sessions of the account without their contents, or one of them with it. Of very many there are pages;
   * `next` is after which campaign the one after this begins.
   */
  'GET records': takes(recordsInput).answers<{ reports: AccountReport[]; next?: string }>(),
  'GET reports': takes(listInput).answers<{ reports: BugReportItem[]; hasMore: boolean }>(),
  'POST reports': takes(bugReportInput).answers<{ id: string }>(),
  'POST reports/detail': takes(z.object({ id: reportId })).answers<BugReportDetails>(),
  'POST reports/update': takes(updateInput).answers<Record<string, never>>(),
} satisfies Operations
