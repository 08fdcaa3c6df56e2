import type { HostingCount } from '#contract/accounts/account-operations.ts'

export const hostingLimitAdvice =
  'End (close) or delete one of your online campaigns to free a slot, or keep playing this campaign offline on your device: Local play has no limit, and joining other campaigns as a player is never limited.'

export function hostingLimitText({ hosted, limit, exempt }: HostingCount): string {
  if (exempt) return `${hosted} online ${hosted === 1 ? 'campaign' : 'campaigns'} (site owner: not limited)`
  return `${hosted} of ${limit} online ${limit === 1 ? 'campaign' : 'campaigns'}`
}
