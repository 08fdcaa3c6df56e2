import { signUp } from '../play.ts'
import type { Attack } from './besieged-server.ts'
import { largeBodies } from './large-bodies.ts'
import { fullCampaigns } from './full-campaigns.ts'
import { fullStores } from './full-stores.ts'
import { hoardedMemory } from './hoarded-memory.ts'
import { manyRequests } from './many-requests.ts'
import { slowCampaigns } from './slow-campaigns.ts'

/** All that is tried on a server that has to bear it, by what it goes for. */
export const attacks: readonly Attack[] = [
  ...largeBodies,
  ...manyRequests,
  ...fullCampaigns,
  ...fullStores,
  ...hoardedMemory,
  ...slowCampaigns,
]

const groups = Math.ceil(attacks.length / 6)

/**
 * The same by six people at once, of different kinds each time. They are in each other's way, so nothing is asked of what
 * each hears: the table has to play on.
 */
export const severalAtOnce: readonly Attack[] = Array.from({ length: groups }, (_, group) => ({
  name: `several of these at once (${group + 1})`,
  async run({ origin, server, player, banned }) {
    const several = attacks.filter((_, index) => index % groups === group)
    await Promise.allSettled(
      several.map(async (attack) => attack.run({ origin, server, player, banned, token: await signUp(server) })),
    )
  },
}))
