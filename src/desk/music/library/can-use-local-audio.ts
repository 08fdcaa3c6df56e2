import { getSeat } from '#storage/device/seat.ts'
import { ownsOpenCampaign } from '#storage/device/whose.ts'

/** The DM's own music is for the DM alone, on a device of theirs: neither players nor a preview as one may use it. */
export function canUseLocalAudio(): boolean {
  return typeof window !== 'undefined' && getSeat().role === 'dm' && ownsOpenCampaign()
}
