import { z } from '../../base/schema.ts'
import { id } from '../fields.ts'

/** The kinds of file that a map's full picture may be. */
export const mapMediaTypes = ['image/png', 'image/jpeg', 'image/webp', 'video/mp4', 'video/webm'] as const

/** Names the file with a map's full picture; its bytes are kept beside the campaign. */
export const mapMediaRefSchema = z.strictObject({
  id,
  sha256: z.string().regex(/^[0-9a-f]{64}$/),
  mime: z.enum(mapMediaTypes),
  /** In pixels. */
  width: z.int().min(1).max(100_000),
  height: z.int().min(1).max(100_000),
  animated: z.literal(true).optional(),
})

export type MapMediaRef = z.infer<typeof mapMediaRefSchema>

/** A map as it is, or as an ended session has it: frames came later than files. */
interface WithMedia {
  tabletop?: { media?: MapMediaRef; frames?: readonly { media: MapMediaRef }[] }
}

/** The files that a map names: its own, and those of what players see. */
export function mediaOfMap({ tabletop }: WithMedia): MapMediaRef[] {
  const frames = tabletop?.frames?.map(({ media }) => media) ?? []
  return tabletop?.media ? [tabletop.media, ...frames] : frames
}

/** Whether a picture of so many pixels can be shown and drawn. A small file can unpack to gigabytes. */
export function isMapSize(width: number, height: number): boolean {
  return Math.max(width, height) <= 8192 && width * height <= 64_000_000
}

export type NamedFile = Pick<MapMediaRef, 'id' | 'sha256'>

/** An ended session may hold earlier ones, as text within its text. */
const anyMedia = /"media\\*":\{([^{}]*)\}/g

/** The files that an ended session names. Players' messages are in it too, and may look like anything. */
export function mediaInText(text: string): NamedFile[] {
  return Array.from(text.matchAll(anyMedia), ([, fields = '']) => {
    const plain = fields.replaceAll('\\', '')
    const [, id] = /"id":"([^"]{1,150})"/.exec(plain) ?? []
    const [, sha256] = /"sha256":"([\da-f]{64})"/.exec(plain) ?? []
    return id && sha256 ? [{ id, sha256 }] : []
  }).flat()
}
