/*
 * Puts into words how many online campaigns an account hosts, and how to free a slot.
 */
import type { HostingCount } from '#contract/accounts/account-operations.ts'
import { countOf } from '#model/base/text.ts'

export const hostingLimitAdvice =
  'End (close) or delete one of your online campaigns to free a slot, or keep playing this campaign offline on your device: Local play has no limit, and joining other campaigns as a player is never limited.'

export function hostingLimitText({ hosted, limit, exempt }: HostingCount): string {
  if (exempt) return `${countOf(hosted, 'online campaign')} (site owner: not limited)`
  // The noun follows the limit, not the count: "1 of 2 online campaigns".
  return `${hosted} of ${countOf(limit, 'online campaign')}`
}
