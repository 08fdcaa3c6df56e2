/*
 * Lays out the downloads page around one question: whether an Android app is published. That
 * setting picks the cards, the advice on updating, the comparison and the contents of the
 * technical fold. The release note for the same version, looked up once, adds the news and a
 * formatted date wherever it exists. The fold at the end is opened by the reader or by an address
 * that names it.
 */
import { ChevronDown, ShieldCheck } from 'lucide-react'
import { useState } from 'react'
import { useChanged } from '#platform/use-changed.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { useAddressed } from '#ui/use-addressed.ts'
import { PageHero } from '../page-hero.tsx'
import { formatReleaseDate } from '../releases/changelog.ts'
import { releaseNotes } from '../releases/release-notes.ts'
import { SiteFrame } from '../site-frame.tsx'
import { type AndroidRelease, androidRelease } from '../site-settings.ts'
import { AboutThisApp } from './about-this-app.tsx'
import { AndroidCard, AndroidToCome, BrowserCard } from './platform-cards.tsx'
import { PlatformComparison } from './platform-comparison.tsx'
import '../notices.css'
import './downloads.css'

/**
 * Matched by version, since the newest note may be about a release with no Android app: with notes
 * for 1.20.0 and 1.19.0 and an app at 1.19.0, the second is taken. Without a match, or without an
 * app, it is undefined, and the parts that use it fall back or stay away.
 */
const note = releaseNotes.find(({ version }) => version === androidRelease?.version)

/** The two ways to use the application, and how to check a download. */
export function DownloadsPage() {
  // A published app comes before the browser card; the notice that it isn't out comes after it, so
  // that what can be used now stands first. The news links to an anchor made from the version,
  // such as /updates#android-1.19.0.
  return (
    <SiteFrame>
      <PageHero kicker="Take Coinreckoner to your table" title="One party." accent="Your platform.">
        <p className="site-lead">
          {androidRelease
            ? 'Play in your browser or download the Android app, both free.'
            : 'Play in your browser, for free.'}{' '}
          Sign in to host, or join the DM’s current invitation as a guest.
        </p>
      </PageHero>
      <section className="notice" aria-label="Platforms">
        <div className="notice-columns">
          {androidRelease && <AndroidCard release={androidRelease} note={note} />}
          <BrowserCard />
          {!androidRelease && <AndroidToCome />}
        </div>
        <UpdateSafety />
        {note && (
          <div className="downloads-news">
            <h2 id="whats-new">What’s new in {note.version}?</h2>
            <p>{note.summary}</p>
            <ArrowLink href={`/updates#android-${note.version}`}>Read the changelog</ArrowLink>
          </div>
        )}
      </section>
      {androidRelease && <PlatformComparison />}
      <ReleaseDetailsFold />
    </SiteFrame>
  )
}

/**
 * The advice differs because the saves live in different places: inside the installed app, which
 * has to stay installed and keep its data, or in the browser's site data.
 */
function UpdateSafety() {
  return (
    <section className="downloads-safety" aria-labelledby="update-safety">
      <ShieldCheck size={32} aria-hidden />
      <div>
        <h2 id="update-safety">Keep your campaign safe when you update.</h2>
        {androidRelease ? (
          <p>
            Export a backup first. Install each new APK over the Coinreckoner app that you have; keep that app installed
            and don’t clear its data, because your device’s campaigns live inside it. Every release is signed with the
            same permanent key, so Android accepts it as an update. Very early test builds without that key can’t update
            in place: the installation guide explains how to move on from them with a backup. Browser and Android saves
            are separate, unless you use a shared room or carry a backup over.
          </p>
        ) : (
          <p>
            The website updates by itself, and your campaigns stay in this browser. Clearing its site data deletes them,
            so export a backup now and then and keep it somewhere else. Each browser has saves of its own, unless you
            use a shared room or carry a backup over.
          </p>
        )}
      </div>
    </section>
  )
}

/**
 * Two sides move this fold: the reader, through the summary, and the address, when it names
 * release-details. Both end up in isOpen, so the later one wins.
 */
function ReleaseDetailsFold() {
  const addressed = useAddressed('release-details')
  const [isOpen, setOpen] = useState(false)
  // Opens the fold during the render, which React repeats at once with the new state. Starting
  // from false, a page first opened at this anchor counts as a change too. The second condition
  // keeps the fold as it is when the address moves elsewhere. The hook stands first because it has
  // to run on every render.
  if (useChanged(addressed, false) && addressed) setOpen(true)
  // The browser opens and closes the element by itself, so onToggle copies the result back.
  // Without that, isOpen would stay true after the reader closes the fold, and following the link
  // again would change nothing.
  return (
    <section id="release-details" className="notice" aria-labelledby="release-details-title">
      <details className="notice-fold" open={isOpen} onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
        <summary className="disclosure-summary">
          <span className="disclosure-title">
            Technical details: {androidRelease ? 'version, checksum and release history' : 'which release this is'}
          </span>
          <ChevronDown className="ico disclosure-chevron" aria-hidden />
        </summary>
        <h2 id="release-details-title">Release details and verification</h2>
        {androidRelease && <PublishedApp release={androidRelease} />}
        <AboutThisApp />
      </details>
    </section>
  )
}

/**
 * Gives what is needed to compare a downloaded file with the published one: its name, its full
 * checksum and the links to the checksum file and the release.
 */
function PublishedApp({ release }: { release: AndroidRelease }) {
  const { version, versionCode, date, filename, sha256, checksumUrl, releaseUrl } = release
  // The note's date is machine-readable and gets formatted, so 2026-11-10 reads November 10, 2026.
  // Without a note, the release's own date is printed as it was written.
  return (
    <>
      <p>
        Published {date}. Permanently signed Android release, version code {versionCode}.
      </p>
      <dl className="notice-facts">
        <FactRow label="Version">
          {version} (version code {versionCode})
        </FactRow>
        <FactRow label="Published">
          {note ? <time dateTime={note.date}>{formatReleaseDate(note.date)}</time> : date}
        </FactRow>
        <FactRow label="File">{filename}</FactRow>
        <FactRow label="SHA-256">
          <code>{sha256}</code>
        </FactRow>
        <FactRow label="Links">
          <a href={checksumUrl}>
            Download checksum file <span className="arrow arrow--out">↗</span>
          </a>
          {' · '}
          <a href={releaseUrl}>
            View this release on GitHub <span className="arrow arrow--out">↗</span>
          </a>
          {' · '}
          <AppLink href={`/updates#android-${version}`}>What’s new</AppLink>
        </FactRow>
      </dl>
    </>
  )
}
