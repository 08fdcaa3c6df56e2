import { changeMembers } from '../../base/settled.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { EncounterStatus } from '../../records/encounters/kept-encounter.ts'

/** An encounter with all that a shared campaign keeps of it. What was fought is read only where it is opened. */
export interface RoomEncounter {
  id: string
  revision: number
  status: EncounterStatus
  updatedAt: number
  name: string
  award: unknown
  body: unknown
  rolls: readonly { seq: number; requestKey: string; roll: Readonly<Record<string, unknown>> }[]
}

/** Encounters that came in parts, since some have many rolls: each part brings the next ones. */
export function joinEncounters(parts: readonly RoomEncounter[]): RoomEncounter[] {
  const whole = new Map<string, RoomEncounter>()
  for (const part of parts)
    whole.set(part.id, { ...part, rolls: [...(whole.get(part.id)?.rolls ?? []), ...part.rolls] })
  return [...whole.values()]
}

/**
 * A shared campaign as a device's own, with its encounters. Their ids tell there that they are the device's; `known` are
 * those that it had already, by the ids that they got in the room.
 */
export function campaignOnDevice<Table extends Partial<Pick<CampaignTable, 'journal' | 'holdings'>>>(
  table: Table,
  roomEncounters: readonly RoomEncounter[],
  known: ReadonlyMap<string, string> = new Map(),
) {
  const ids = new Map(roomEncounters.map(({ id }) => [id, known.get(id) ?? `local-${id}`]))
  const encounters = roomEncounters.map(({ id, updatedAt, rolls, revision, status, award = null, body }) => ({
    id: ids.get(id),
    code: 'device',
    body,
    revision,
    status,
    updated_at: updatedAt,
    rolls: rolls.map(({ roll, ...rest }) => ({ ...roll, ...rest })),
    award,
  }))
  return { table: withEncounterIds(table, ids), encounters }
}

/** Has a campaign's maps, notes and goods name its encounters by their new ids. What names none stays the very same object. */
export function withEncounterIds<Table extends Partial<Pick<CampaignTable, 'journal' | 'holdings'>>>(
  table: Table,
  newIds: ReadonlyMap<string, string>,
): Table {
  if (newIds.size === 0) return table
  const { journal, holdings } = table
  return { ...table, journal: renamed(journal, newIds), holdings: renamed(holdings, newIds) }
}

function renamed<Value>(value: Value, newIds: ReadonlyMap<string, string>): Value {
  return changeMembers(value, (member, name) =>
    name === 'encounterId' && typeof member === 'string' ? (newIds.get(member) ?? member) : renamed(member, newIds),
  )
}
