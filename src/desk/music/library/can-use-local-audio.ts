import { getSeat, subscribeSeat } from '#storage/device/seat.ts'
import { ownsOpenCampaign } from '#storage/state/campaign-owner.ts'
import { subscribeVerifiedAccount } from '#storage/state/verified-account.ts'

/** The DM's own music is for the DM alone, on a device of theirs: neither players nor a preview as one may use it. */
export function canUseLocalAudio(): boolean {
  return typeof window !== 'undefined' && getSeat().role === 'dm' && ownsOpenCampaign()
}

export function subscribeAudioAccess(listener: () => void): () => void {
  const [leaveSeat, leaveAccount] = [subscribeSeat(listener), subscribeVerifiedAccount(listener)]
  return () => {
    leaveSeat()
    leaveAccount()
  }
}
