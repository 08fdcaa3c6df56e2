import { must } from '#model/base/refusal.ts'
import { campaignDatabaseName, getActiveCampaignId, shownDatabaseName } from './active-campaign.ts'
import { isGuestSession } from './guest-session.ts'
import { verifiedAccountId } from '../device/whose.ts'

/** The campaign and account that an action began in; a long one must not end in another. */
export interface ActionContext {
  readonly campaignId: string
  readonly databaseName: string
  readonly accountId: string
  readonly ephemeral: boolean
}

/** Screens ask, too, and go on showing a campaign that another window removed: only an action is refused. */
export function captureActionContext(): ActionContext {
  return Object.freeze({
    campaignId: getActiveCampaignId(),
    databaseName: shownDatabaseName(),
    accountId: verifiedAccountId() ?? '',
    ephemeral: isGuestSession(),
  })
}

export function assertActionContext(captured: ActionContext): void {
  campaignDatabaseName()
  const now = captureActionContext()
  must(
    (Object.keys(now) as (keyof ActionContext)[]).every((part) => now[part] === captured[part]),
    'The campaign or account changed before this action could finish. Your draft is retained; reopen its original campaign before trying again.',
  )
}
