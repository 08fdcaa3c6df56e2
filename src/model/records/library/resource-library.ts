import { canonicalJson } from '../../base/canonical-json.ts'
import { z } from '../../base/schema.ts'
import { allDistinct } from '../fields.ts'
import { sectionReader } from '../section-reader.ts'
import { type ResourcePack, resourcePackIdentity, resourcePackSchema } from './resource-pack.ts'

export const mostPacks = 100

export const resourceLibrarySchema = z.strictObject({
  packs: z
    .array(resourcePackSchema)
    .max(mostPacks)
    // The section's reader looks at the list before it looks at the packs: an entry can still be anything.
    .refine(
      (packs) => allDistinct(packs.map((pack) => resourcePackIdentity(Object(pack)))),
      'Duplicate pack identity.',
    ),
})

export type ResourceLibrary = z.infer<typeof resourceLibrarySchema>

/** The `resourceLibrary` section of the journal. */
export const readResourceLibrary = sectionReader(resourceLibrarySchema)

/** What the DM's preview of an import was made against. */
export function resourceLibraryFingerprint(library: { readonly packs: readonly ResourcePack[] } | undefined): string {
  return canonicalJson((library?.packs ?? []).map(resourcePackIdentity).toSorted())
}
