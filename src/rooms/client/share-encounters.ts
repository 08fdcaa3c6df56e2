import { encounterIdIn, givenEncounterId } from '#contract/encounters/encounter-id.ts'
import { readMeta } from '#storage/db/campaign-db.ts'
import { readEncounterList } from '#storage/db/encounter-records.ts'
import type { HeldEncounter } from '#storage/db/held-encounters.ts'
import { changeEncounterDraft, listEncounterDrafts, moveEncounterDrafts } from '#storage/ops/encounter-drafts.ts'

/** The encounters of this device, by the ids that they have in a room once they were brought in. */
export async function ownEncountersIn(code: string): Promise<Map<string, string>> {
  const encounters = await readEncounterList(await readMeta())
  const ids = encounters.map(async ({ id }) => [await encounterIdIn(code, givenEncounterId(id)), id] as const)
  return new Map(await Promise.all(ids))
}

/** A fight that nobody has saved yet goes on in the room that its campaign has become. */
export async function takeDraftsAlong(code: string): Promise<void> {
  const changed = new Set(await listEncounterDrafts())
  const brought = Array.from(await ownEncountersIn(code)).filter(([, deviceId]) => changed.has(deviceId))
  await moveEncounterDrafts(new Map(brought.map(([roomId, deviceId]) => [deviceId, roomId])))
}

/** The same for a campaign that was taken home. */
export async function takeDraftsHome(code: string): Promise<void> {
  await moveEncounterDrafts(await idsAtHome(code, await listEncounterDrafts()))
}

/** Encounters of a room that this device has left have ids of its own again; those that it doesn't have are left out. */
export async function idsAtHome(code: string, roomIds: readonly string[]): Promise<Map<string, string>> {
  const known = await ownEncountersIn(code)
  const own = new Set(known.values())
  const ids = roomIds.map((id) => [id, known.get(id) ?? `local-${id}`] as const)
  return new Map(ids.filter(([, deviceId]) => own.has(deviceId)))
}

/**
 * A room that is opened again has ids of its own for what was changed at home. What was changed in it since stays, and what
 * builds on something saved at home, which the room never heard of, is for the campaign that this is kept in.
 */
export async function takeDraftsBack(code: string, held: readonly HeldEncounter[]): Promise<void> {
  const drafts = await listEncounterDrafts()
  const newIds = new Map<string, string>()
  for (const id of drafts) {
    const given = givenEncounterId(id)
    const ids = [given, await encounterIdIn(code, given)]
    const inRoom = held.find((each) => ids.includes(each.id) && !drafts.includes(each.id))
    const draft = inRoom && (await changeEncounterDraft(id, (kept) => kept))
    if (draft && draft.revision <= (inRoom.kept?.revision ?? 0)) newIds.set(id, inRoom.id)
  }
  await moveEncounterDrafts(newIds)
}
