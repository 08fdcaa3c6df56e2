import type { EncounterDetail } from '#contract/encounters/encounter-requests.ts'
import type { EncounterLootProvenance } from '#model/records/journal/journal-entry.ts'

/** Who looks, and where. */
export interface AwardAccess {
  role: 'dm' | 'player'
  joined: boolean
  roomRole: 'dm' | 'player'
  code: string
  /** The DM is at home, on a device of the campaign's owner. */
  ownedDevice: boolean
}

/** Whether somebody may open the encounter that an entry's loot came from: each is kept where it was fought. */
export function canOpenEncounterAward({ encounterId }: EncounterLootProvenance, access: AwardAccess): boolean {
  const { role, joined, roomRole, code, ownedDevice } = access
  if (role !== 'dm') return false
  return encounterId.startsWith('local-') ? !joined && ownedDevice : joined && roomRole === 'dm' && code !== ''
}

type Awarded = Pick<EncounterDetail, 'id' | 'code' | 'status'> & { award: { receiptId: string } | null }

/** Where an entry's loot was awarded, unless the encounter isn't the one that the entry tells of any more. */
export function encounterAwardHref(
  provenance: EncounterLootProvenance,
  { id, code, status, award }: Awarded,
  access: AwardAccess,
): string | undefined {
  const isThisAward = id === provenance.encounterId && status === 'awarded' && award?.receiptId === provenance.receiptId
  const isHere = code === (access.joined ? access.code : 'device')
  if (!isThisAward || !isHere || !canOpenEncounterAward(provenance, access)) return undefined
  return `/encounters?encounter=${encodeURIComponent(id)}`
}
