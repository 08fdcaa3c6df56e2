import { appVersion } from '#contract/app-version.ts'
import { parseValue, readValue } from '#platform/device-values.ts'
import { seatKey } from '#storage/device/seat.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { roomLink } from '#storage/state/room-link.ts'

/** What this window was doing when an error came up. */
export function surroundings(): { version: string; mode: string; role: string } {
  const { joined, live } = roomLink()
  const sharedMode = live ? 'Live Mode' : 'Turn-based Mode'
  // As the device keeps it: the seat's own store may be what failed.
  const seat = parseValue(readValue(seatKey(getActiveCampaignId())))
  return { version: appVersion, mode: joined ? sharedMode : 'Local Mode', role: roleOf(seat) }
}

function roleOf(seat: unknown): string {
  if (typeof seat !== 'object' || seat === null) return ''
  return 'role' in seat && seat.role === 'player' ? 'player' : 'dungeon master'
}
