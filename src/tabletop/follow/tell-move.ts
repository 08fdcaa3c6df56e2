import { toast } from '#platform/toasts.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ZoneRequest } from '#model/records/party/zone-request.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { groupMembers } from '#model/rules/party/group-members.ts'
import { currentGroupId } from '#model/rules/party/party-groups.ts'
import { mapPlaceKey, placeKeyName } from '#model/rules/world/place-keys.ts'

export function requestCharacterName({ purses }: CampaignTable, purseId: string): string {
  return findById(purses, purseId)?.name ?? 'A character'
}

export function requestMapName({ journal }: CampaignTable, mapId: string): string {
  return findById(readWorld(journal.world).maps, mapId)?.name ?? 'another map'
}

/** Whom a character travels with. */
export function companyOf(table: CampaignTable, purseId: string): { group: string; isAlone: boolean } {
  const group = currentGroupId(table, purseId)
  return { group, isAlone: groupMembers(table, group).length < 2 }
}

const apartId = (purseId: string) => `apart:${purseId}`
const answerId = (purseId: string) => `party-split:${purseId}`

/** Takes back that characters are separate from the party, once they have company: by whichever way, theirs or the party's. */
export function forgetSeparation(table: CampaignTable, purseIds: readonly string[]): void {
  const outdated = purseIds.filter((purseId) => !companyOf(table, purseId).isAlone).map(apartId)
  for (const { id } of toast.getToasts()) if (outdated.includes(`${id}`)) toast.dismiss(id)
}

interface GroupMove {
  purseId: string
  /** The key of the place that the character left. */
  from: string
  toMapId: string
}

/** Tells players that their character changed groups: who has company now is back, who has none left the others. */
export function tellGroupChange(
  table: CampaignTable,
  { purseId, from, toMapId }: GroupMove,
  { undo, ...lasting }: { undo?: (() => void) | undefined; id?: string; duration?: number } = {},
): void {
  const name = requestCharacterName(table, purseId)
  const mapName = requestMapName(table, toMapId)
  if (!companyOf(table, purseId).isAlone) {
    const place = placeKeyName(table, mapPlaceKey(table, toMapId))
    toast.success(`${name} is back with the party`, {
      description: `Your token moved to ${mapName} (${place}).`,
      ...lasting,
    })
    return
  }
  const left = placeKeyName(table, from)
  toast.warning(`You left ${left}. You're now separate from the party.`, {
    description: `${name} is in ${mapName}. Come back to ${left} to rejoin.`,
    duration: 12_000,
    ...lasting,
    id: apartId(purseId),
    ...(undo && { action: { label: 'Undo', onClick: undo } }),
  })
}

/** The next wish makes what came of the last one old. */
export function forgetAnswer(purseId: string): void {
  toast.dismiss(answerId(purseId))
}

/** Tells players what came of their wish to leave the others, until they have read it. */
export function tellEndedRequest(table: CampaignTable, request: ZoneRequest): void {
  const { status, reason, fromZone: from, purseId, toMapId } = request
  const lasting = { id: answerId(purseId), duration: Infinity }
  if (status === 'applied') tellGroupChange(table, { purseId, from, toMapId }, lasting)
  else if (status !== 'withdrawn')
    toast.info(reason ?? `The DM kept ${requestCharacterName(table, purseId)} with the party.`, lasting)
}
