import { closeCampaignDb } from '#storage/db/campaign-db.ts'
import { defaultSeat, resetSeat, setSeat } from '#storage/device/seat.ts'
import { isGuestSession, setGuestSession } from '#storage/state/guest-session.ts'
import { stopPlayerPreview } from '#storage/state/preview.ts'

/**
 * Takes the device's campaign away from this window: whoever uses it is a player without characters, in a campaign that
 * lives in memory. What the device keeps, the campaign's own seat included, stays as it is.
 */
export function enterGuestSession(): void {
  if (isGuestSession()) return
  // A preview refuses every other seat, and would leave the campaign open.
  stopPlayerPreview()
  setGuestSession(true)
  void closeCampaignDb()
  setSeat({ ...defaultSeat, role: 'player', openedAt: Date.now() })
}

/** Gives the campaign back to its owner, with the seat that the device keeps for it. */
export function leaveGuestSession(): void {
  if (!isGuestSession()) return
  setGuestSession(false)
  void closeCampaignDb()
  resetSeat()
}
