import { must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import { type MapMediaRef, mapMediaRefSchema } from '#model/records/world/map-media.ts'
import { fromBase64, toBase64 } from '../base64.ts'
import { breathe } from '../breathe.ts'
import { hexText, randomId, sha256 } from '../cryptography.ts'
import { isRoomImageData } from '../rooms/room-images.ts'

/*
 * The file with a map's full picture is too large for the campaign, which only names it. The file itself is kept and
 * travels as an asset: in numbered parts, with a manifest that tells what they make up.
 */

/** The largest file that a map may have. */
export const mostMapBytes = 20_000_000

/** How many bytes a part has; the last one may have fewer. Without its padding, a part is divisible by three. */
export const partSize = 180_000

/** So many parts fit into one request. */
export const partsAtOnce = 4

export function partCount(bytes: number): number {
  return Math.ceil(bytes / partSize)
}

/** How long a part is as text. */
export function partLength(bytes: number, index: number): number {
  return Math.ceil(Math.min(partSize, bytes - index * partSize) / 3) * 4
}

export const mapAssetManifestSchema = z.object({
  ...mapMediaRefSchema.shape,
  /** A file that the DM chose, or a picture of what players see. */
  purpose: z.enum(['original', 'render']),
  bytes: z.int().min(1).max(mostMapBytes),
  /** A small picture of it, as a data URL. */
  preview: z.string().max(65_000).refine(isRoomImageData, 'A map’s preview must be a picture.'),
  /** Whom the picture is owed to. */
  credit: z.string().max(1000).optional(),
})

export type MapAssetManifest = z.infer<typeof mapAssetManifestSchema>

export const mapAssetPartSchema = z.strictObject({
  index: z.int().min(0).max(partCount(mostMapBytes)),
  base64: z.string().max((partSize / 3) * 4),
})

export type MapAssetPart = z.infer<typeof mapAssetPartSchema>

export const mapAssetBundleSchema = z.strictObject({
  manifest: mapAssetManifestSchema,
  parts: z.array(mapAssetPartSchema).min(1).max(partCount(mostMapBytes)),
})

export type MapAssetBundle = z.infer<typeof mapAssetBundleSchema>

/** What a map keeps of its file. */
export function mapMediaRef({ id, sha256, mime, width, height, animated }: MapAssetManifest): MapMediaRef {
  return { id, sha256, mime, width, height, ...(animated && { animated }) }
}

/** A map as it is, or as an ended session has it: frames came later than files. */
interface WithMedia {
  tabletop?: { media?: MapMediaRef; frames?: readonly { media: MapMediaRef }[] }
}

/** The files that a map names: its own, and those of what players see. */
export function mediaOfMap({ tabletop }: WithMedia): MapMediaRef[] {
  const frames = tabletop?.frames?.map(({ media }) => media) ?? []
  return tabletop?.media ? [tabletop.media, ...frames] : frames
}

type Described = Pick<MapAssetManifest, 'width' | 'height' | 'preview'> &
  Partial<Pick<MapAssetManifest, 'purpose' | 'credit' | 'animated'>>

/** Cuts a file into an asset of its own. */
export async function createMapAssetBundle(
  file: Blob,
  { width, height, preview, purpose = 'original', credit, animated }: Described,
): Promise<MapAssetBundle> {
  must(file.size <= mostMapBytes, 'Choose a map up to 20 MB.')
  const bytes = new Uint8Array(await file.arrayBuffer())
  const manifest = {
    id: randomId(),
    sha256: hexText(await sha256(bytes)),
    mime: file.type,
    width,
    height,
    ...(animated && { animated }),
    purpose,
    bytes: bytes.length,
    preview,
    ...(credit !== undefined && { credit }),
  }
  return parseOrRefuse(mapAssetBundleSchema, { manifest, parts: await mapAssetParts(bytes) })
}

export async function mapAssetParts(bytes: Uint8Array): Promise<MapAssetPart[]> {
  const parts: MapAssetPart[] = []
  for (let start = 0; start < bytes.length; start += partSize) {
    parts.push({ index: parts.length, base64: await toBase64(bytes.subarray(start, start + partSize)) })
    await breathe()
  }
  return parts
}

/** Gives the very file that a manifest describes, or refuses its parts. They may be cut in any way. */
export async function verifyMapAsset({
  manifest,
  parts,
}: {
  manifest: Pick<MapAssetManifest, 'bytes' | 'sha256'>
  parts: readonly MapAssetPart[]
}): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = new Uint8Array(manifest.bytes)
  let length = 0
  for (const [place, { index, base64 }] of parts.toSorted((a, b) => a.index - b.index).entries()) {
    const part = await fromBase64(base64).catch(() => refuse(damaged))
    must(index === place && length + part.length <= bytes.length, damaged)
    bytes.set(part, length)
    length += part.length
    await breathe()
  }
  must(length === bytes.length && hexText(await sha256(bytes)) === manifest.sha256, damaged)
  return bytes
}

const damaged = 'A part of this map’s file is missing or damaged.'

/** The file itself. */
export async function mapAssetBlob(bundle: MapAssetBundle): Promise<Blob> {
  return new Blob([await verifyMapAsset(bundle)], { type: bundle.manifest.mime })
}
