import type { CampaignTable } from '../records/campaign-table.ts'
import type { Purse } from '../records/characters/purse.ts'
import type { Npc } from '../records/npcs/npc.ts'
import { emptyWorld } from '../records/world/world-state.ts'
import { campaign, purse, shop } from './campaign.ts'

/** She has a shop with an anvil, and takes commissions as soon as the DM sets up a forge there. */
export const smith: Npc = {
  id: 'mira',
  name: 'Mira',
  description: 'She hears iron think.',
  locationId: 'vale',
  visible: true,
  barterAllowed: false,
  controllerPurseId: null,
  blacksmithServices: true,
}

const place = { kind: 'region', parentId: null, description: '' } as const

/** Where the party stands, with whatever somebody brings. */
export function village({
  characters = [purse()],
  npc = smith,
  ...stores
}: Partial<Omit<CampaignTable, 'journal'>> & { characters?: Purse[]; npc?: Npc } = {}): CampaignTable {
  return campaign({
    purses: [...characters, purse({ id: npc.id, name: npc.name, control: 'npc', nonParty: true })],
    shops: [shop({ category: 'smith', locationId: 'vale' })],
    ...stores,
    journal: {
      market: {
        currentLocationId: 'vale',
        locations: [
          { ...place, id: 'vale', name: 'The vale' },
          { ...place, id: 'wood', name: 'The wood' },
        ],
      },
      world: { ...emptyWorld(), npcs: [npc] },
    },
  })
}
