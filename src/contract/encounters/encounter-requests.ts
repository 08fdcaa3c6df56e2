import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import type { Encounter, EncounterBuilderFilters } from '#model/records/encounters/encounter.ts'
import type { EncounterXpRequest } from '#model/records/encounters/encounter-xp-request.ts'
import type {
  DeviceEncounter,
  EncounterAward,
  EncounterRoll,
  EncounterStatus,
} from '#model/records/encounters/kept-encounter.ts'
import type { IndexedCreature } from './creature-index.ts'

/*
 * What is asked of an encounter. `src/storage/ops/device-encounters.ts` answers for this device, `server/accounts/encounters/`
 * for accounts and shared rooms, both by the rules of `model/rules/encounters/change-encounter.ts`.
 */

/** Where encounters can be kept: `device`, `personal` for an account's own drafts, or a shared campaign's code. */
interface EncounterPlace {
  code: string
  name: string
  /** The campaign is closed: its encounters can only be read. */
  closed?: boolean
  purses?: readonly Purse[]
}

export interface EncounterSummary {
  id: string
  code: string
  name: string
  status: EncounterStatus
  updated_at: number
  /** Somebody has a turn, whether or not the fight was ever started. */
  hasTurn?: boolean
}

export interface EncounterDetail extends Omit<DeviceEncounter, 'code' | 'rolls' | 'saves'> {
  code: string
  /** Who can receive something in the place where it is kept. */
  purses: readonly Purse[]
  /** How the party levels; `xp` when absent. */
  xpMode?: 'xp' | 'milestone'
  /** Something was done without a line that its room doesn't have yet. */
  isWaiting?: true
  /** Its campaign is closed. */
  readOnly?: boolean
  /** What a split of its coins is planned from, where that isn't the open campaign. */
  splitTable?: Pick<CampaignTable, 'purses' | 'journal'>
}

export interface EncounterRollRequest {
  /** 16 to 80 letters, digits and hyphens. The same key gets the same roll again. */
  requestKey: string
  /** The loot table to roll on; without one, the formula counts. */
  tableId?: string
  /** The total comes from dice on the table. */
  manual?: boolean
  total?: number | null
  formula?: string
  label?: string
}

/** Names the encounter, as the sender last saw it. */
interface Seen {
  id: string
  revision: number
}

/** Something is handed out once: asked again, the same award is told as a duplicate. */
interface Awarded {
  award: EncounterAward
  duplicate: boolean
}

/** What is asked of an encounter, wherever it is kept, and what is answered. */
export interface EncounterRequests {
  encounters: {
    request: { code?: string }
    /** The encounters that changed last come first. */
    answer: {
      campaigns: readonly EncounterPlace[]
      encounters: readonly EncounterSummary[]
      /** The device answered with what it holds of the room that it hosts. */
      isOffline?: true
    }
  }
  'encounters/index': {
    request: { code: string; filters: EncounterBuilderFilters; page?: number }
    answer: { creatures: readonly IndexedCreature[]; more: boolean }
  }
  'encounters/generate': {
    request: { code: string; filters: EncounterBuilderFilters; page?: number }
    answer: { combatants: readonly Combatant[] }
  }
  /** An id belongs to one content: sent again, the same encounter is created only once. */
  'encounters/create': { request: { code: string; id?: string; encounter?: Encounter }; answer: { id: string } }
  'encounters/detail': { request: { id: string }; answer: EncounterDetail }
  /**
   * `before` is the encounter that the changes began from. With it, they are laid on top of what others did meanwhile;
   * without it, any other change refuses them. The same `requestKey` saves once.
   */
  'encounters/save': {
    request: Seen & { encounter: Encounter; before?: Encounter; requestKey?: string }
    answer: { id: string }
  }
  'encounters/start': { request: Seen; answer: { id: string } }
  /** `endedAt` is when the DM concluded it: without a line, it may be long on its way. */
  'encounters/conclude': { request: Seen & { endedAt?: number }; answer: { id: string } }
  /** What it gave stays with those who received it. */
  'encounters/remove': { request: { id: string }; answer: object }
  /** Hands out the loot, and with `xp` the experience. */
  'encounters/award': { request: Seen & { xp?: EncounterXpRequest }; answer: Awarded }
  /** The experience alone, after the loot. */
  'encounters/award-xp': { request: { id: string; xp: EncounterXpRequest }; answer: Awarded }
  'encounters/roll': { request: Seen & EncounterRollRequest; answer: EncounterRoll }
  /** The newest first. */
  'encounters/log': {
    request: { id: string; before?: number }
    answer: { rolls: readonly EncounterRoll[]; more: boolean }
  }
}

export type EncounterPath = keyof EncounterRequests
