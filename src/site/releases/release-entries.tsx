/*
 * Draws one release of the changelog, either of the Android app or of the website, in a frame that
 * both share. The two exported entries turn their kind of data into a label, a tag and a body, and
 * hand these to `EntryFrame` together with the place that the caller gave. The frame draws them
 * folded or in full. Whether an entry is hidden, folded or open is the caller's to keep; `onFold`
 * tells it when a folded one opens or closes.
 */
import { ChevronDown, Download } from 'lucide-react'
import type { ReactNode } from 'react'
import { groupBy } from '#model/base/group-by.ts'
import { countOf } from '#model/base/text.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { SmallCaps } from '../site-marks.tsx'
import { androidRelease, sourceRepository } from '../site-settings.ts'
import { formatReleaseDate } from './changelog.ts'
import type { ReleaseNote } from './release-notes.ts'
import { releaseAudiences, type ReleaseChange, type ReleaseEntry } from './web-releases.ts'
import './changelog.css'

interface EntryPlace {
  /**
   * The anchor of the article, and the beginning of the ids inside it, so it must be unique on the
   * page.
   */
  id: string
  /** It stays on the page, for links to find it. */
  isHidden: boolean
  /**
   * Folded, an entry shows its day, label, title and summary until it is opened; its tag and its
   * action are left out.
   */
  isFolded: boolean
  /** Of one that is folded: whether somebody opened it. */
  isOpen: boolean
  /**
   * Also called when rendering changes `open`, since the toggle event comes then too, so it has to
   * cope with hearing a state that it already knows.
   */
  onFold: (isOpen: boolean) => void
}

export function AndroidReleaseEntry({ note, ...place }: EntryPlace & { note: ReleaseNote }) {
  const { version, features, improvements, fixes } = note
  // False for each version where the settings name no Android release, so then none has the
  // download button.
  const isLatest = version === androidRelease?.version
  const parts = [
    { title: 'Added features', items: features },
    { title: 'Improvements', items: improvements },
    { title: 'Bug fixes', items: fixes },
  ]
  return (
    <EntryFrame
      {...note}
      {...place}
      label="Android"
      tag={isLatest ? 'Latest Android release' : 'Android release'}
      title={`Version ${version}`}
      isLatest={isLatest}
      action={
        isLatest && (
          <AppLink href="/downloads" className={buttonClass('primary')}>
            <Download className="ico" aria-hidden /> Get version {version}
          </AppLink>
        )
      }
    >
      {parts
        .filter(({ items }) => items.length > 0)
        .map(({ title, items }) => (
          <section key={title}>
            <h4>{title}</h4>
            <Items items={items} />
          </section>
        ))}
      {!isLatest && sourceRepository && (
        <p className="small">
          <a href={`${sourceRepository}/releases/tag/android-v${version}`}>
            View this release on GitHub <span className="arrow arrow--out">↗</span>
          </a>
        </p>
      )}
    </EntryFrame>
  )
}

/**
 * Of five changes, three stand open and two wait in the disclosure below them.
 */
const shownAtOnce = 3

export function WebReleaseEntry({ release, ...place }: EntryPlace & { release: ReleaseEntry }) {
  const { changes = [], improvements, commit, evidence } = release
  // Empty for up to three changes, and then the disclosure is left out.
  const more = changes.slice(shownAtOnce)
  // `place` is spread after `release`, so that its id wins over the release's own. A single change
  // shows just its items, without its title or audience; where there is no change, `improvements`
  // stand in.
  return (
    <EntryFrame {...release} {...place} label="Website and backend" tag="Published web & backend">
      {changes.length < 2 ? (
        <Items items={changes[0]?.items ?? improvements} />
      ) : (
        <AudienceGroups changes={changes.slice(0, shownAtOnce)} id={`${place.id}-top`} />
      )}
      {more.length > 0 && (
        <Disclosure variant="inline" summary={`${countOf(more.length, 'more change')} in this release`}>
          <AudienceGroups changes={more} id={`${place.id}-more`} />
        </Disclosure>
      )}
      <Disclosure variant="inline" summary="How this was checked">
        <p className="small">
          Published source: <SourceCommit commit={commit}>{commit.slice(0, 12)}</SourceCommit>
          {evidence.map(({ label, url }) => (
            <span key={url}>
              {' · '}
              <a href={url}>{label}</a>
            </span>
          ))}
        </p>
      </Disclosure>
    </EntryFrame>
  )
}

/** Leads to the sources where they are public. */
export function SourceCommit({ commit, children }: { commit: string; children: string }) {
  const text = <code>{children}</code>
  return sourceRepository ? <a href={`${sourceRepository}/commit/${commit}`}>{text}</a> : text
}

function AudienceGroups({ changes, id }: { changes: readonly ReleaseChange[]; id: string }) {
  // `hasOwn` keeps an inherited name such as “toString” from counting as an audience. Without the
  // fallback, a change for an unknown audience would land in a group that is not drawn.
  const groups = groupBy(changes, ({ audience }) => (Object.hasOwn(releaseAudiences, audience) ? audience : 'everyone'))
  // The order of the groups comes from `releaseAudiences`, not from the changes.
  return Object.entries(releaseAudiences).map(([audience, label]) => {
    const group = groups.get(audience)
    if (!group) return null
    // The open changes and the further ones of a release may share an audience; “-top” and “-more”
    // in `id` keep their headings apart.
    const headingId = `${id}-${audience}`
    return (
      <section key={audience} aria-labelledby={headingId}>
        <h4 id={headingId}>{label}</h4>
        {group.map(({ title, summary, items }) => (
          <div key={title} className="changelog-change">
            <h5>{title}</h5>
            <p>{summary}</p>
            <Items items={items} />
          </div>
        ))}
      </section>
    )
  })
}

/**
 * The text of an item is its key, so the items of one list have to differ.
 */
function Items({ items }: { items: readonly string[] }) {
  return (
    <ul className="site-dashes changelog-items">
      {items.map((item) => (
        <li key={item}>{item}</li>
      ))}
    </ul>
  )
}

interface EntryFrameProps extends EntryPlace {
  date: string
  label: string
  tag: string
  title: string
  summary: string
  /**
   * The website's entries leave it out, so `data-latest` is not set on them.
   */
  isLatest?: boolean
  action?: ReactNode
  children: ReactNode
}

function EntryFrame(props: EntryFrameProps) {
  const { id, isHidden, isFolded, isOpen, onFold, date, label, tag, title, summary, isLatest, action, children } = props
  const day = formatReleaseDate(date, 'short')
  const heading = <h3 id={`${id}-title`}>{title}</h3>
  if (isFolded)
    return (
      <article id={id} hidden={isHidden} className="changelog-folded">
        <details open={isOpen} onToggle={({ currentTarget }) => onFold(currentTarget.open)}>
          <summary className="disclosure-summary">
            <span className="changelog-when">
              <time dateTime={date}>{day}</time>
              <small>{label}</small>
            </span>
            <span className="changelog-what">
              {heading}
              <span className="changelog-summary">{summary}</span>
            </span>
            <ChevronDown className="ico disclosure-chevron" aria-hidden />
          </summary>
          <div className="changelog-body">{children}</div>
        </details>
      </article>
    )
  // “Nov 10, 2026” becomes “Nov 10” and “2026”; this rests on the single comma of the short
  // American format.
  const [monthAndDay, year] = day.split(', ')
  return (
    <article id={id} hidden={isHidden} className="changelog-entry" data-latest={isLatest}>
      <div className="changelog-when">
        <time dateTime={date}>
          <b>{monthAndDay}</b> {year}
        </time>
        <small>{label}</small>
      </div>
      <div className="changelog-body">
        <header>
          <div>
            <SmallCaps>{tag}</SmallCaps>
            {heading}
          </div>
          {action}
        </header>
        <p>{summary}</p>
        {children}
      </div>
    </article>
  )
}
