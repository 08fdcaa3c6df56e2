import { randomId } from '#contract/cryptography.ts'
import { mapMediaRef } from '#contract/maps/map-asset.ts'
import { runForCampaign } from '#ledger/run.ts'
import { getWholeTable } from '#ledger/snapshot.ts'
import { findById } from '#model/base/index-of-id.ts'
import { sameParts } from '#model/base/same-parts.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type MapMediaRef, mediaOfMap } from '#model/records/world/map-media.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { isStillOpen, mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { tabletopSessionOf } from '#model/records/world/tabletop-session.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { isShownInFrames, missingFrameAudiences, overtakenRenders } from '#model/view/world/missing-frames.ts'
import { uploadMapAsset } from '#rooms/map-assets.ts'
import { getRoomState } from '#rooms/room-state-store.ts'
import { cacheMapAsset } from '#storage/map-assets/kept-map-assets.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { audienceView } from './audience-view.ts'

interface MissingView {
  map: MapRecord
  audience: string
}

const missingViews = (table: CampaignTable): MissingView[] =>
  readWorld(table.journal.world).maps.flatMap((map) =>
    missingFrameAudiences(table, map).map((audience) => ({ map, audience })),
  )

export function countMissingViews(): number {
  const table = getWholeTable()
  return table ? missingViews(table).length : 0
}

/** Players who are there wait for theirs, and for the maps that are played on before all others. */
function mostAwaited(table: CampaignTable, failed: ReadonlyMap<string, unknown>): MissingView | undefined {
  const seated = new Set(getRoomState().seats.map(({ purseId }) => `purse:${purseId}`))
  const { activeMapId } = tabletopSessionOf(readWorld(table.journal.world))
  const isPlayed = ({ map: { id, tokens } }: MissingView) =>
    id === activeMapId || tokens?.some(({ kind }) => kind === 'character') === true
  const missing = missingViews(table).filter(({ map }) => !failed.has(map.id))
  const played = missing.filter(isPlayed)
  const next = played.length > 0 ? played : missing
  return next.find(({ audience }) => seated.has(audience)) ?? next[0]
}

/**
 * Draws and publishes every picture that players lack, until a change of the campaign makes it pointless. A map that can't be
 * drawn here, such as one too large for this device, keeps back no other.
 */
export async function publishPlayerViews(signal: AbortSignal): Promise<void> {
  const faults = new Map<string, unknown>()
  let isGoingOn = true
  while (isGoingOn && !signal.aborted) {
    // Everything in a picture comes from one state of the campaign, as does the revision that it goes by.
    const table = getWholeTable()
    const next = table && mostAwaited(table, faults)
    if (!table || !next) break
    try {
      isGoingOn = await publishView(table, next)
    } catch (error) {
      faults.set(next.map.id, error)
    }
  }
  for (const fault of faults.values()) throw fault
}

async function publishView(table: CampaignTable, { map, audience }: MissingView): Promise<boolean> {
  const settings = mapTabletopSettings(map)
  const { revision, drawing = 0, frames } = settings
  const old = frames.find((frame) => frame.audience === audience)
  // Where something was covered, players see nothing until the next one is there: a slow device sends a small one first.
  const isHasty = old !== undefined && !isStillOpen(settings, old) && drawing > 0 && lastDrawingMs > longestInDark
  const whereabouts = () => `${getActiveCampaignId()} ${getRoomState().code}`
  const begun = whereabouts()
  // A picture that is a little behind is better than none, as long as nothing in it was covered.
  const isOvertaken = () => {
    const now = findById(readWorld(getWholeTable()?.journal.world).maps, map.id)
    return (
      begun !== whereabouts() || !now || !isShownInFrames(now) || !isStillOpen(mapTabletopSettings(now), { revision })
    )
  }
  const media = await drawView(table, { map, audience }, old?.media, isHasty, isOvertaken)
  if (!media || isOvertaken()) return false
  const frame = { id: randomId(), audience, revision, drawing: isHasty ? drawing - 1 : drawing, media }
  try {
    const command = { kind: 'map-render', mapId: map.id, revision, beforeFrameId: old?.id ?? null, frame } as const
    return (await runForCampaign(command)).status === 'committed'
  } catch (error) {
    if (error instanceof Error && Object.values(overtakenRenders).includes(error.message)) return false
    throw error
  }
}

/** How long this device took for the last whole picture, and from when on that is long for somebody who waits in the dark. */
let lastDrawingMs = 0
const longestInDark = 1500

/** The pictures that this window drew, each with everything that is in it. */
const drawn = new Map<string, { inputs: readonly unknown[]; media: MapMediaRef }[]>()

/** A picture of what an audience sees: one that shows the same already, or a new one. */
async function drawView(
  table: CampaignTable,
  { map, audience }: MissingView,
  old: MapMediaRef | undefined,
  isHasty: boolean,
  isOvertaken: () => boolean,
): Promise<MapMediaRef | undefined> {
  const { inputs, draw, drawHastily } = audienceView(table, map, audience)
  const named = new Set(mediaOfMap(map).map(({ id }) => id))
  const known = drawn.get(map.id)?.filter(({ media }) => named.has(media.id)) ?? []
  const same = known.find((each) => sameParts(each.inputs, inputs))
  if (same) return same.media

  const begun = performance.now()
  const bundle = await (isHasty ? drawHastily() : draw())
  if (!isHasty) lastDrawingMs = performance.now() - begun
  if (isOvertaken()) return undefined
  const isSame = old?.sha256 === bundle.manifest.sha256
  const media = isSame ? old : mapMediaRef(bundle.manifest)
  if (!isSame) {
    await cacheMapAsset(bundle)
    await uploadMapAsset(bundle)
  }
  if (!isHasty) drawn.set(map.id, [...known, { inputs, media }])
  return media
}
