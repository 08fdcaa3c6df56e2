import type { LibraryMember } from '#contract/accounts/account-operations.ts'
import { untilVerified } from '#storage/state/verified-account.ts'
import { accountRequest } from './account-service/account-request.ts'
import { loadRoomTools } from './resume-room.ts'

/** What the button says that goes on with a room of the account. */
export function resumeLabel({ role, closed, viewOnly }: LibraryMember): string {
  if (!role) return 'Seat unavailable'
  if (closed && role === 'dm') return 'Reopen as DM'
  return viewOnly && !closed ? 'Open for viewing' : 'Resume'
}

/** Goes on with the room on this device; the page loads anew with its campaign. */
export async function resumeMember({ code, role, closed, room_revision: revision }: LibraryMember): Promise<void> {
  // Before the room opens for somebody who can't follow.
  const { resumeAccountCampaign } = await loadRoomTools()
  const isReopened = closed && role === 'dm'
  await untilVerified()
  await resumeAccountCampaign(await accountRequest('resume', isReopened ? { code, reopen: true, revision } : { code }))
}
