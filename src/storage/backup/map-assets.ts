import { must, refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Journal } from '#model/records/journal/journal.ts'
import { fromBase64 } from '#contract/base64.ts'
import { hexText, sha256 } from '#contract/cryptography.ts'

/** The original of a map's picture, cut into numbered pieces. What else the manifest tells belongs to the maps. */
export const mapAssetBundleSchema = z.object({
  manifest: z.looseObject({ id: z.string().min(1), bytes: z.int().min(1), sha256: z.string().regex(/^[\da-f]{64}$/) }),
  parts: z.array(z.object({ index: z.int().min(0), base64: z.string() })).min(1),
})

export type MapAssetBundle = z.infer<typeof mapAssetBundleSchema>

interface MapMediaRef {
  id: string
  sha256: string
}

type Reports = Journal['reports']

const deepest = 10

/** The originals that these maps show, and the maps in the campaign's archived sessions. */
export function collectMapMedia(maps: readonly unknown[], reports: Reports = [], depth = 0): MapMediaRef[] {
  must(depth <= deepest, 'Too many nested map archives. Keep the original recovery export.')
  return [
    ...maps.flatMap(mediaOf),
    ...reports.flatMap(({ snapshot }) => {
      const { journal } = readSnapshot(snapshot)
      return collectMapMedia(journal?.world?.maps ?? [], journal?.reports, depth + 1)
    }),
  ]
}

function mediaOf(map: unknown): MapMediaRef[] {
  const { tabletop } = map as { tabletop?: { media?: MapMediaRef; frames?: readonly { media?: MapMediaRef }[] } }
  return [tabletop?.media, ...(tabletop?.frames ?? []).map((frame) => frame.media)].filter(
    (media) => media !== undefined,
  )
}

/** A report that can't be read has no maps to show either. */
function readSnapshot(snapshot: string): Partial<CampaignTable> {
  try {
    return (JSON.parse(snapshot) as Partial<CampaignTable> | null) ?? {}
  } catch {
    return {}
  }
}

/** Refuses a bundle whose pieces don't make up the very file that its manifest describes. */
export async function verifyMapAsset({ manifest, parts }: MapAssetBundle): Promise<void> {
  const pieces = await Promise.all(parts.toSorted((a, b) => a.index - b.index).map(({ base64 }) => decode(base64)))
  const digest = await sha256(new Uint8Array(await new Blob(pieces).arrayBuffer()))
  const length = pieces.reduce((sum, piece) => sum + piece.length, 0)
  must(length === manifest.bytes && hexText(digest) === manifest.sha256, damaged)
}

const damaged = 'A map in this backup is damaged. The campaign was not changed.'

async function decode(base64: string): Promise<Uint8Array<ArrayBuffer>> {
  try {
    return await fromBase64(base64)
  } catch {
    return refuse(damaged)
  }
}
