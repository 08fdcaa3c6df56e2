/*
 * Draws links to all the releases it is given: the apps by version in plain sight, the websites by
 * day inside a disclosure. The addresses come from `changelogItemId`, so they reach the entries
 * that are drawn under the same ids.
 */
import { AppLink } from '#shell/links/app-link.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { type ChangelogItem, changelogItemId, formatReleaseDate } from './changelog.ts'

/** Leads to each release, whatever the list shows just now. */
export function ReleaseJumpList({ items }: { items: readonly ChangelogItem[] }) {
  // Comparing `kind` narrows the type too, so that `entry.version` can be read below. The order of
  // `items` is kept.
  const apps = items.filter((item) => item.kind === 'android')
  const websites = items.filter((item) => item.kind === 'web')
  // A kind without releases loses its heading or disclosure as well, not just its links.
  return (
    <nav aria-label="Jump to a release" className="changelog-jump">
      {apps.length > 0 && (
        <>
          <h2>Jump to an Android version</h2>
          <ul className="changelog-versions">
            {apps.map((item) => (
              <li key={item.entry.version}>
                <AppLink href={`/updates#${changelogItemId(item)}`}>{item.entry.version}</AppLink>
              </li>
            ))}
          </ul>
        </>
      )}
      {websites.length > 0 && (
        <Disclosure variant="inline" summary={`Website and backend releases by date (${websites.length})`}>
          <ul className="changelog-days">
            {websites.map((item) => (
              <li key={item.entry.id}>
                <AppLink href={`/updates#${changelogItemId(item)}`}>
                  {formatReleaseDate(item.entry.date, 'short')} · {item.entry.title}
                </AppLink>
              </li>
            ))}
          </ul>
        </Disclosure>
      )}
    </nav>
  )
}
