import { must } from '#model/base/refusal.ts'
import type { Seat } from './room.ts'
import { mostCampaignBytes } from './store/changed-campaign.ts'
import type { StoredRoom } from './store/stored-room.ts'

const hour = 60 * 60_000

/** Of the room that is left, one player takes a quarter in an hour: a table goes on playing in a campaign nearly full. */
const mostOfWhatIsLeft = 0.25

/**
 * Counts by how much players make their campaigns grow, in memory. The ledger and the messages of an evening have no
 * share for each, but nobody fills within a minute what the whole table needs for it.
 */
export class GrowthMeter {
  readonly #grown = new Map<string, number>()
  #endsAt = 0

  /** Refuses what is too much for a player. */
  count({ code, purseId }: Seat, before: StoredRoom, after: StoredRoom): void {
    const growth = after.bytes - before.bytes
    if (growth <= 0) return
    const now = Date.now()
    if (now >= this.#endsAt) {
      this.#grown.clear()
      this.#endsAt = now + hour
    }
    // Who leaves and joins again is still the same.
    const player = `${code} ${purseId}`
    const grown = (this.#grown.get(player) ?? 0) + growth
    const shareOf = (bytes: number) => (mostCampaignBytes - after.bytes + bytes) * mostOfWhatIsLeft
    // Whoever wrote nothing yet hasn't written too much, and waiting won't help.
    must(growth <= shareOf(growth), 'This campaign is nearly full. Ask the DM to make space; nothing was changed.')
    must(
      grown <= shareOf(grown),
      'You wrote as much as this campaign takes from one player in an hour. Ask the DM to make space, or go on in an hour; nothing was changed.',
    )
    this.#grown.set(player, grown)
  }
}
