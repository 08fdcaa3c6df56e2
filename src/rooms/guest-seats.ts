import { sharedCampaignLabel } from '#contract/rooms/shared-campaign-label.ts'
import { joinNames } from '#model/base/text.ts'
import { askConfirm } from '#platform/dialogs.ts'
import { toast } from '#platform/toasts.ts'
import { giveSeatToAccount, type LastSeat, listLastSeats } from '#storage/device/room/last-seats.ts'
import { readRoomSeat } from '#storage/device/room/room-seat.ts'
import { accountRequest } from './account-service/account-request.ts'
import { cleanCampaignName } from './campaign-names.ts'
import { giveJoinName } from './join-memory.ts'
import { runMembershipSave } from './membership-saves.ts'
import { loadRoomTools } from './resume-room.ts'

/** The seats that whoever makes an account may take along: this window's and its player's others, or all that guests had here. */
export function listGuestSeats(): LastSeat[] {
  const here = readRoomSeat()
  const seats = listLastSeats().filter(({ userId }) => !userId)
  const own = seats.find(({ seatId }) => seatId === here?.seatId)
  if (!here) return seats
  return own ? [own, ...seats.filter((seat) => seat !== own && seat.player === own.player)] : []
}

/** On a shared device, a guest's seats may be somebody else's than the account's. */
export function askIfOwn(seats: readonly LastSeat[]): Promise<boolean> {
  const player = seats[0]?.player
  return askConfirm({
    title: `Keep ${player ? `${player}’s` : 'the'} seat as ${joinNames(seats.map(({ character }) => character))} in this account?`,
    body: 'You then find it on all your devices. If somebody else plays there, leave it to them.',
    confirmLabel: 'Keep it',
    cancelLabel: 'Leave it',
  })
}

/** A guest's seat becomes the account's: from now on, other devices find it there. */
export async function saveGuestSeat(seat: LastSeat): Promise<void> {
  const { code, token, seatId, campaignName } = seat
  const { isAccessEnded, saveMembershipLink } = await loadRoomTools()
  const name = cleanCampaignName(campaignName) ?? sharedCampaignLabel(code)
  const isHere = readRoomSeat()?.seatId === seatId
  const link = () => (isHere ? saveMembershipLink() : accountRequest('link', { code, token, name }))
  try {
    await runMembershipSave<unknown>(link)
  } catch (error) {
    // The seat was gone before there was an account.
    if (isAccessEnded(error)) return
    throw error
  }
  const { user } = await accountRequest('auth/get-session')
  if (user) {
    giveSeatToAccount(seat, user.id)
    if (seat.player) giveJoinName(seat.player, user.id)
  }
  toast.success('Room saved to My account. Resume this campaign on your other devices.')
}
