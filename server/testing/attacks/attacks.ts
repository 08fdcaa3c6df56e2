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
