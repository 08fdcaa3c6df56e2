import { deepFreeze } from '../../base/frozen.ts'
import type { Reader } from '../../base/reader.ts'
import { z } from '../../base/schema.ts'
import { storedId } from '../fields.ts'
import { barterTradeSchema } from '../npcs/barter-trade.ts'
import { npcConversationThreadSchema } from '../npcs/conversation.ts'
import { npcBarterStateSchema } from '../npcs/npc-barter-state.ts'
import { npcSchema } from '../npcs/npc.ts'
import { characterPositionSchema } from '../party/character-position.ts'
import { journeySchema } from '../party/journey.ts'
import { partyGroupRequestSchema } from '../party/party-group-request.ts'
import { mainGroupSchema, partyGroupSchema } from '../party/party-group.ts'
import { partyPositionSchema } from '../party/party-position.ts'
import { sessionTimeReceiptSchema } from '../party/session-time-receipt.ts'
import { splitRuleSchema } from '../party/split-rule.ts'
import { travelSettingsSchema } from '../party/travel-settings.ts'
import { zoneRequestSchema } from '../party/zone-request.ts'
import { zoneSchema } from '../party/zone.ts'
import { sectionReader } from '../section-reader.ts'
import { combatPresentationSchema } from './combat-presentation.ts'
import { mapRecordSchema } from './map-record.ts'
import { moveRequestSchema } from './move-request.ts'
import { tabletopSessionSchema } from './tabletop-session.ts'

/** Where everybody is: maps and what stands on them, the party and its ways, and the people it meets. */
export const worldStateSchema = z.strictObject({
  combat: combatPresentationSchema.optional(),
  tabletop: tabletopSessionSchema.optional(),
  characterPositions: z.array(characterPositionSchema).max(10_000).default([]),
  /** Only in a player's copy: the party's characters, as their purses have them. */
  partyCharacters: z
    .array(z.strictObject({ id: storedId, name: z.string() }))
    .max(10_000)
    .optional(),
  maps: z.array(mapRecordSchema).max(100).default([]),
  partyPosition: partyPositionSchema.optional(),
  journeys: z.array(journeySchema).max(1000).optional(),
  travel: travelSettingsSchema.optional(),
  groups: z.array(partyGroupSchema).max(1000).optional(),
  mainGroup: mainGroupSchema.optional(),
  groupRequests: z.array(partyGroupRequestSchema).max(1000).optional(),
  zones: z.array(zoneSchema).max(200).optional(),
  splitRule: splitRuleSchema.optional(),
  zoneRequests: z.array(zoneRequestSchema).max(2000).optional(),
  moveRequests: z.array(moveRequestSchema).max(5000).optional(),
  npcs: z.array(npcSchema).max(500).default([]),
  trades: z.array(barterTradeSchema).default([]),
  conversations: z.array(npcConversationThreadSchema).default([]),
  npcBarter: npcBarterStateSchema.optional(),
  /** While it isn't, black-market shops are hidden and refuse to trade. */
  blackMarketActive: z.boolean().default(false),
  /** The party may see what its companions own. */
  companionFundsVisible: z.boolean().optional(),
  timeHistory: z.array(sessionTimeReceiptSchema).default([]),
})

export type WorldState = z.infer<typeof worldStateSchema>

const readStoredWorld = sectionReader(worldStateSchema, ['maps'])

/** An empty world, to be written to. */
export function emptyWorld(): WorldState {
  return worldStateSchema.parse({})
}

const noWorld = deepFreeze(emptyWorld())

/** The `world` section of the journal; an absent one is empty. */
export const readWorld: Reader<WorldState> = (value) => readStoredWorld(value ?? noWorld)
