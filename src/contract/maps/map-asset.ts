import { must, parseOrRefuse, refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import { type MapMediaRef, mapMediaRefSchema } from '#model/records/world/map-media.ts'
import { fromBase64, toBase64 } from '../base64.ts'
import { breathe } from '../breathe.ts'
import { hexText, randomId, sha256InPieces } from '../cryptography.ts'
import { isRoomImageData } from '../rooms/room-images.ts'

/*
 * The file with a map's full picture is too large for the campaign, which only names it. The file itself is kept and
 * travels as an asset: in numbered parts, with a manifest that tells what they make up.
 */

/** The largest file that a map may have. */
export const mostMapBytes = 20_000_000

/** How many bytes a part has; the last one may have fewer. */
const partSize = 180_000

/** So many parts, as text, fit into a request of a megabyte. */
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

type Described = Pick<MapAssetManifest, 'width' | 'height' | 'preview'> &
  Partial<Pick<MapAssetManifest, 'purpose' | 'credit' | 'animated'>>

/** Cuts a file into an asset of its own. */
export async function createMapAssetBundle(
  file: Blob,
  { width, height, preview, purpose = 'original', credit, animated }: Described,
): Promise<MapAssetBundle> {
  must(file.size <= mostMapBytes, 'Choose a map up to 20 MB.')
  const { parts, sha256 } = await cutMapFile(file)
  const manifest = {
    id: randomId(),
    sha256,
    mime: file.type,
    width,
    height,
    ...(animated && { animated }),
    purpose,
    bytes: file.size,
    preview,
    ...(credit !== undefined && { credit }),
  }
  return parseOrRefuse(mapAssetBundleSchema, { manifest, parts })
}

/** The parts of a file with the hash of all. It is read part by part, so that the page goes on meanwhile. */
export async function cutMapFile(file: Blob): Promise<{ parts: MapAssetPart[]; sha256: string }> {
  const hash = await sha256InPieces()
  const parts: MapAssetPart[] = []
  for (let start = 0; start < file.size; start += partSize) {
    const bytes = new Uint8Array(await file.slice(start, start + partSize).arrayBuffer())
    hash.update(bytes)
    parts.push({ index: parts.length, base64: await toBase64(bytes) })
  }
  return { parts, sha256: hexText(hash.digest()) }
}

/** Gives the bytes of the very file that a manifest describes, or refuses its parts. They may be cut in any way. */
export async function verifyMapAsset({
  manifest,
  parts,
}: {
  manifest: Pick<MapAssetManifest, 'bytes' | 'sha256'>
  parts: readonly MapAssetPart[]
}): Promise<Uint8Array<ArrayBuffer>[]> {
  const hash = await sha256InPieces()
  const pieces: Uint8Array<ArrayBuffer>[] = []
  let length = 0
  for (const { index, base64 } of parts.toSorted((a, b) => a.index - b.index)) {
    const piece = await fromBase64(base64).catch(() => refuse(damaged))
    length += piece.length
    must(index === pieces.length && length <= manifest.bytes, damaged)
    hash.update(piece)
    pieces.push(piece)
    await breathe()
  }
  must(length === manifest.bytes && hexText(hash.digest()) === manifest.sha256, damaged)
  return pieces
}

const damaged = 'A part of this map’s file is missing or damaged.'

/** The file itself. */
export async function mapAssetBlob(bundle: MapAssetBundle): Promise<Blob> {
  const blobs: Blob[] = []
  for (const piece of await verifyMapAsset(bundle)) {
    blobs.push(new Blob([piece]))
    await breathe()
  }
  return new Blob(blobs, { type: bundle.manifest.mime })
}
