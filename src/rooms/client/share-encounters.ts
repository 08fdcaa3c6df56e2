import { encounterIdIn, givenEncounterId } from '#contract/encounters/encounter-id.ts'
import { openCampaignDb } from '#storage/db/campaign-db.ts'
import { readEncounterList } from '#storage/db/encounter-records.ts'
import { listEncounterDrafts, moveEncounterDrafts } from '#storage/ops/encounter-drafts.ts'

/** The encounters of this device, by the ids that they have in a room once they were brought in. */
export async function ownEncountersIn(code: string): Promise<Map<string, string>> {
  const encounters = await readEncounterList((await openCampaignDb()).transaction('meta').objectStore('meta'))
  const ids = encounters.map(async ({ id }) => [await encounterIdIn(code, givenEncounterId(id)), id] as const)
  return new Map(await Promise.all(ids))
}

/** A fight that nobody has saved yet goes on in the room that its campaign has become. */
export async function takeDraftsAlong(code: string): Promise<void> {
  const changed = new Set(await listEncounterDrafts())
  const brought = Array.from(await ownEncountersIn(code)).filter(([, deviceId]) => changed.has(deviceId))
  await moveEncounterDrafts(new Map(brought.map(([roomId, deviceId]) => [deviceId, roomId])))
}

/** The same for a campaign that was taken home, where its encounters have ids of the device again. */
export async function takeDraftsHome(code: string): Promise<void> {
  const known = await ownEncountersIn(code)
  const own = new Set(known.values())
  const ids = (await listEncounterDrafts()).map((id) => [id, known.get(id) ?? `local-${id}`] as const)
  await moveEncounterDrafts(new Map(ids.filter(([, deviceId]) => own.has(deviceId))))
}
