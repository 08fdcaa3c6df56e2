import { useLocation } from '@tanstack/react-router'
import { useState } from 'react'
import { countOf } from '#model/base/text.ts'
import { useChanged } from '#platform/use-changed.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { PageHero } from '../page-hero.tsx'
import { SiteFrame } from '../site-frame.tsx'
import { androidRelease } from '../site-settings.ts'
import { type ChangelogItem, changelogItemId, changelogItems, formatReleaseDate } from './changelog.ts'
import { AndroidReleaseEntry, WebReleaseEntry } from './release-entries.tsx'
import '../notices.css'
import './changelog.css'

type Filter = 'all' | ChangelogItem['kind']

const filters = [
  { value: 'all', label: 'All releases' },
  { value: 'android', label: 'Android' },
  { value: 'web', label: 'Website and backend' },
] as const

/** Every release that is out, newest first. */
export function ChangelogPage({ items = changelogItems }: { items?: readonly ChangelogItem[] }) {
  return (
    <SiteFrame footer="ink">
      <PageHero kicker="From the Coinreckoner ledger" title="Changelog">
        <p className="site-lead">
          New releases, practical improvements, and what changed at the table. Every published{' '}
          {androidRelease && 'website and Android '}release, newest first.
        </p>
      </PageHero>
      <section className="notice changelog" aria-label="Releases">
        {items.length > 0 ? <Releases items={items} /> : <NothingYet />}
        {androidRelease && (
          <p className="changelog-earlier">
            <a href={androidRelease.historyUrl} className="link">
              Browse earlier releases on GitHub <span className="arrow">→</span>
            </a>
          </p>
        )}
      </section>
    </SiteFrame>
  )
}

function NothingYet() {
  return (
    <div className="changelog-none">
      <h2>The first page is still blank.</h2>
      <p>Nothing is published yet. The first release will stand here, with everything that it brings.</p>
    </div>
  )
}

function Releases({ items }: { items: readonly ChangelogItem[] }) {
  const hasBoth = new Set(items.map(({ kind }) => kind)).size > 1
  const { filter: chosen, setFilter, opened, setOpened } = useAddressedRelease()
  // An address may ask for a kind that isn't there yet.
  const filter = hasBoth ? chosen : 'all'
  const shown = items.filter(({ kind }) => filter === 'all' || kind === filter)
  const unfolded = new Set(shown.slice(0, 2).map(changelogItemId))
  if (androidRelease && filter !== 'web') unfolded.add(`android-${androidRelease.version}`)
  return (
    <>
      {hasBoth && (
        <>
          <div className="changelog-notes">
            <p>
              <strong>Android</strong> notes describe the separately published APKs; each installs over the previous
              version. All earlier release notes and downloads remain available.
            </p>
            <p>
              <strong>Website and backend</strong> changes have their own history. These notes do not change the Android
              download or promise that an installed APK contains newer client features.
            </p>
          </div>
          <div className="changelog-filter">
            <SegmentedControl<Filter> label="Show releases" value={filter} onChange={setFilter} options={filters} />
          </div>
        </>
      )}
      <ReleaseJumpList items={items} />
      <div className="changelog-list">
        <p role="status" className="small hint">
          Showing {shown.length} of {countOf(items.length, 'release')}
        </p>
        <div id="android-releases" />
        <div id="web-backend" />
        {items.map((item) => {
          const id = changelogItemId(item)
          const place = {
            id,
            isHidden: !shown.includes(item),
            isFolded: !unfolded.has(id),
            isOpen: opened.has(id),
            onFold: (isOpen: boolean) => setOpened(id, isOpen),
          }
          return item.kind === 'android' ? (
            <AndroidReleaseEntry key={id} note={item.entry} {...place} />
          ) : (
            <WebReleaseEntry key={id} release={item.entry} {...place} />
          )
        })}
      </div>
    </>
  )
}

/** An address that names a release, or one of the two kinds, shows that kind with the release open. */
function useAddressedRelease() {
  const [filter, setFilter] = useState<Filter>('all')
  const [opened, setAllOpened] = useState<ReadonlySet<string>>(new Set())
  const hash = useLocation({ select: (location) => location.hash })
  const kind = changelogFilterFromHash(hash)
  const asked = `${useAddressed(kind && hash)} ${hash}`
  const setOpened = (id: string, isOpen: boolean) => {
    if (opened.has(id) === isOpen) return
    setAllOpened(new Set(isOpen ? [...opened, id] : [...opened].filter((other) => other !== id)))
  }
  if (useChanged(asked, '') && kind) {
    setFilter(kind)
    setOpened(hash, true)
  }
  return { filter, setFilter, opened, setOpened }
}

function changelogFilterFromHash(hash: string): ChangelogItem['kind'] | undefined {
  if (hash.startsWith('android-')) return 'android'
  return hash.startsWith('web-') ? 'web' : undefined
}

/** Leads to each release, whatever the list shows just now. */
function ReleaseJumpList({ items }: { items: readonly ChangelogItem[] }) {
  const apps = items.filter((item) => item.kind === 'android')
  const websites = items.filter((item) => item.kind === 'web')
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
