import { compareNames } from '#model/base/compare-names.ts'
import { androidRelease } from '../site-settings.ts'
import { type ReleaseNote, releaseNotes } from './release-notes.ts'
import { type ReleaseEntry, webReleases } from './web-releases.ts'

/** Further releases, which a build may come with. */
declare const __COINRECKON_WEB_CHANGES__: readonly SuppliedEntry[] | undefined

type SuppliedEntry = Omit<ReleaseEntry, 'improvements'> & Partial<Pick<ReleaseEntry, 'improvements'>>

export type ChangelogItem = { kind: 'android'; entry: ReleaseNote } | { kind: 'web'; entry: ReleaseEntry }

/** A day as people read it, the same in every time zone. */
export function formatReleaseDate(date: string, month: 'long' | 'short' = 'long'): string {
  const day = new Date(`${date}T00:00:00Z`)
  return day.toLocaleDateString('en-US', { month, day: 'numeric', year: 'numeric', timeZone: 'UTC' })
}

/** Above zero when the first one is higher. */
export function compareVersions(one: string, other: string): number {
  return compareNames(one, other)
}

/** The notes of all apps up to the published one, highest first. */
export function publishedNotes(notes: readonly ReleaseNote[], published: string | undefined): ReleaseNote[] {
  if (published === undefined) return []
  return notes
    .filter(({ version }) => compareVersions(version, published) <= 0)
    .toSorted((one, other) => compareVersions(other.version, one.version))
}

/** What is online, newest first; of one day, what was added last. */
export function publishedEntries(builtIn: readonly ReleaseEntry[], supplied: readonly SuppliedEntry[]): ReleaseEntry[] {
  const known = new Set(builtIn.map(({ id }) => id))
  const further = supplied
    .filter(({ id }) => !known.has(id))
    .map((entry) => ({ improvements: (entry.changes ?? []).flatMap(({ items }) => items), ...entry }))
  return [...builtIn, ...further]
    .filter(({ status }) => status === 'published')
    .toReversed()
    .toSorted(byDay)
}

/** Newest first; of one day, the apps before the website. */
export function inOneList(notes: readonly ReleaseNote[], entries: readonly ReleaseEntry[]): ChangelogItem[] {
  const items: ChangelogItem[] = [
    ...notes.map((entry) => ({ kind: 'android' as const, entry })),
    ...entries.map((entry) => ({ kind: 'web' as const, entry })),
  ]
  return items.toSorted((one, other) => byDay(one.entry, other.entry))
}

function byDay(one: { date: string }, other: { date: string }): number {
  return one.date === other.date ? 0 : one.date < other.date ? 1 : -1
}

/** The item's place on the page, to which links lead. */
export function changelogItemId(item: ChangelogItem): string {
  return item.kind === 'android' ? `android-${item.entry.version}` : `web-${item.entry.id}`
}

const changelogAndroidNotes = publishedNotes(releaseNotes, androidRelease?.version)

const publishedWebReleases = publishedEntries(
  webReleases,
  typeof __COINRECKON_WEB_CHANGES__ === 'undefined' ? [] : __COINRECKON_WEB_CHANGES__,
)

export const changelogItems = inOneList(changelogAndroidNotes, publishedWebReleases)
