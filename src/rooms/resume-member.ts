import type { LibraryMember } from '#contract/accounts/account-operations.ts'
import { createStore } from '#platform/store.ts'
import { roomOfCopy } from '#storage/db/room-copy.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { untilVerified } from '#storage/device/whose.ts'
import { getActiveCampaign } from '#storage/state/active-campaign.ts'
import { accountRequest } from './account-service/account-request.ts'
import { cleanCampaignName, isGenericCampaignName, libraryCampaignName } from './campaign-names.ts'
import { loadRoomTools } from './resume-room.ts'

/** What the button says that goes on with a room of the account. */
export function resumeLabel({ role, closed, viewOnly }: LibraryMember): string {
  if (!role) return 'Seat unavailable'
  if (closed && role === 'dm') return 'Reopen as DM'
  if (closed || !viewOnly) return 'Resume'
  return role === 'dm' ? 'Open to prepare' : 'Open for viewing'
}

/** The room that is being opened, and what that is at: years of play take a while. */
export const opening = createStore<{ code: string; step: string } | undefined>(undefined)

/** One that is known to be open. */
type OpenMember = Pick<LibraryMember, 'code' | 'role'> & { closed?: never; room_revision?: never }

/** Goes on with the room on this device; the page loads anew with its campaign, at home if `reload` doesn't stay. */
export async function resumeMember(member: OpenMember | LibraryMember, reload?: () => void): Promise<void> {
  const { code, role, closed = false, room_revision: revision } = member
  opening.write({ code, step: 'Opening your campaign…' })
  try {
    // Before the room opens for somebody who can't follow.
    const { resumeAccountCampaign } = await loadRoomTools()
    const isReopened = closed && role === 'dm'
    await untilVerified()
    const seat = await accountRequest('resume', isReopened ? { code, reopen: true, revision } : { code })
    await resumeAccountCampaign(seat, reload)
  } catch (error) {
    opening.write(undefined)
    throw error
  }
}

/** So long, a room may be silent before something could have happened there; the server's clock is known less exactly. */
const unheard = 20_000

/**
 * The DM's room that the open campaign isn't played in, though it has left it, or has its name: the room may have been begun
 * anew on another device, or this campaign come from a backup. What is done on this device doesn't reach it. A closed one
 * counts where another device closed it, or opened it since: this one may lack what was done last.
 */
export async function findLeftRoom(): Promise<LibraryMember | undefined> {
  if (readRoomSeat()) return undefined
  const { db, name } = getActiveCampaign()
  const left = await roomOfCopy(db)
  const ownName = cleanCampaignName(name)
  if (!left && ownName === undefined) return undefined
  const { members } = await accountRequest('library?brief=1')
  const own = members.filter(({ role, archived }) => role === 'dm' && !archived)
  const open = own.filter(({ closed }) => !closed)
  // A room without a name may be where the closed one's campaign goes on by now.
  const mayHaveMoved = open.some((member) => isGenericCampaignName(libraryCampaignName(member)))
  const isBehind = ({ updated_at: at }: LibraryMember) => at > (left?.knownUntil ?? at) + unheard
  return (
    open.find(({ code }) => code === left?.code) ??
    open.find((member) => ownName && libraryCampaignName(member) === ownName) ??
    own.find((member) => !mayHaveMoved && member.code === left?.code && isBehind(member))
  )
}
