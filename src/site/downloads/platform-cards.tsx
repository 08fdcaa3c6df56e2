/*
 * Draws the cards that offer the application: one for the browser, and one for Android that either
 * offers the download or says that there is none yet. The cards keep no state; they combine the
 * release and note they are given with the site's settings. Optional pieces, such as a caveat, a
 * support address or an earlier release, leave out their whole sentence when they are missing.
 * Both cards with something to use end in a link to their part of the help.
 */
import { Download } from 'lucide-react'
import type { ReactNode } from 'react'
import { parseUrl } from '#contract/parse-url.ts'
import { appOrigins } from '#platform/app-origins.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { androidVersionCaveats, type ReleaseNote } from '../releases/release-notes.ts'
import { SmallCaps } from '../site-marks.tsx'
import { openAppLabel } from '../site-navigation.ts'
import { type AndroidRelease, earlierAndroidRelease, supportAddress } from '../site-settings.ts'

export function BrowserCard() {
  // If the website's address can't be parsed there is no host, and the sentence that names it is
  // left out while the button still works.
  const host = parseUrl(appOrigins.website)?.host
  return (
    <article className="downloads-platform">
      <SmallCaps>Browser and PC · no download</SmallCaps>
      <h2>Always current</h2>
      <p>Use Coinreckoner on Windows, macOS, Linux, or your phone.{host && ` Open the web app at ${host}.`}</p>
      <p className="hint">Always the deployed web version · Desktop &amp; mobile browsers</p>
      <AppLink href="/" className={buttonClass('primary', 'btn--great')}>
        {openAppLabel}
      </AppLink>
      <p className="small hint">Runs in a current browser. There is no desktop installer.</p>
      <GuideLink topic="desktop">Using Coinreckoner on your PC</GuideLink>
    </article>
  )
}

/**
 * The release is required, the note isn't: without one the card loses its summary but still offers
 * the download.
 */
export function AndroidCard({ release, note }: { release: AndroidRelease; note: ReleaseNote | undefined }) {
  // Two ways lead to a download: the button goes to the site's own /download/android, and apkUrl
  // serves as the second way for those who have trouble with it.
  const { version, date, apkUrl } = release
  // Looked up by the exact version, so a caveat written for 1.19.0 doesn't carry over to the next
  // release. Most cards can do without one, and the line then disappears.
  const caveat = androidVersionCaveats[version]
  // The visible date comes from the release and the machine-readable one from the note, so the two
  // have to name the same day. Without a note the attribute is left off.
  return (
    <article className="downloads-platform">
      <div className="downloads-kickers">
        <SmallCaps>Android 7.0+ · signed APK</SmallCaps>
        <SmallCaps>
          Latest · <time dateTime={note?.date}>{date}</time>
        </SmallCaps>
      </div>
      <h2>Version {version}</h2>
      <p>
        The app on your phone, with native file saving and sharing. Browser updates and the published APK have separate
        release schedules. Use the website for the latest tools; shared rooms connect when you’re online.
      </p>
      {note && <p>{note.summary}</p>}
      {caveat && <p className="small hint">{caveat}</p>}
      {/* A file, not a screen */}
      <a href="/download/android" className={buttonClass('secondary', 'btn--great')}>
        <Download className="ico" aria-hidden /> Download for Android
      </a>
      <p className="small hint">
        Having trouble? <a href={apkUrl}>Download from GitHub</a> or open this page in Chrome.
        {supportAddress && (
          <>
            {' '}
            Still stuck? Email <a href={`mailto:${supportAddress}`}>{supportAddress}</a>.
          </>
        )}
        {earlierAndroidRelease && (
          <>
            {' '}
            <a href={earlierAndroidRelease}>Earlier Android release on Google Drive</a>.
          </>
        )}
      </p>
      <Disclosure variant="inline" summary="Why isn’t this on Google Play?">
        <p>
          Coinreckoner has no Play Store listing yet, so Android asks you to allow installs from your browser or file
          manager. Every release is signed with the same permanent key, so updates install over the app that you have.
          The checksum under Technical details confirms that your file is the published one.
        </p>
      </Disclosure>
      <GuideLink topic="android">Installation &amp; update guide</GuideLink>
    </article>
  )
}

/**
 * Fills the Android place while no release is set. It holds no link and no talk of files, because
 * there is nothing to fetch.
 */
export function AndroidToCome() {
  return (
    <article className="downloads-platform">
      <SmallCaps>Android</SmallCaps>
      <h2>Not out yet</h2>
      <p>The Android app isn’t out yet. Until it is, open the website in your phone’s browser: it is the whole app.</p>
    </article>
  )
}

/**
 * The topic becomes the hash of the help address, as in /help#desktop. The help page picks the
 * guide from it and opens the topic with that id, so the name has to match one there; an unknown
 * one ends at the Dungeon Master guide with nothing opened.
 */
function GuideLink({ topic, children }: { topic: string; children: ReactNode }) {
  return <ArrowLink href={`/help#${topic}`}>{children}</ArrowLink>
}
