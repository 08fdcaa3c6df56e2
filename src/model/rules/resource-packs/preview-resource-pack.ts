import { sameCanonical } from '../../base/canonical-json.ts'
import { must } from '../../base/refusal.ts'
import { mostPacks, type ResourceLibrary, resourceLibraryFingerprint } from '../../records/library/resource-library.ts'
import { type ResourcePack, type ResourcePackEntry, resourcePackIdentity } from '../../records/library/resource-pack.ts'
import { parseResourcePack } from './parse-resource-pack.ts'

export interface ResourcePackPreview {
  pack: ResourcePack
  /** The library that this was found for: an import into another one is refused. */
  before: string
  /** `Reuse`: the campaign has this very pack. */
  status: 'Import' | 'Reuse'
  warnings: { name: string; message: string }[]
}

/** What importing a pack would do, or why it can't be. */
export function previewResourcePack(library: ResourceLibrary | undefined, source: ResourcePack): ResourcePackPreview {
  const pack = parseResourcePack(JSON.stringify(source))
  const packs = library?.packs ?? []
  const known = packs.find((candidate) => resourcePackIdentity(candidate) === resourcePackIdentity(pack))
  must(
    !known || sameCanonical(known, pack),
    'This pack ID and revision already have different contents. Use a new revision; existing references are preserved.',
  )
  must(known || packs.length < mostPacks, `This campaign already contains ${mostPacks} packs.`)
  return {
    pack,
    before: resourceLibraryFingerprint(library),
    status: known ? 'Reuse' : 'Import',
    warnings: pack.entries.flatMap((entry) =>
      [...entry.warnings, ...creatureEntryWarnings(entry)].map((message) => ({ name: entry.name, message })),
    ),
  }
}

const creatureStats = ['ac', 'hp', 'cr', 'xp', 'initiativeBonus'] as const

/** What a creature lacks before it can fight. */
export function creatureEntryWarnings(entry: ResourcePackEntry): string[] {
  if (entry.kind !== 'creature') return []
  return creatureStats
    .filter((stat) => entry.stats[stat] === null)
    .map((stat) => `Missing ${stat}; encounter use requires review.`)
}
