/*
 * Folds a track's attribution into a native details element, so opening it needs no React state
 * and the license can be read while it is closed.
 */
import { ChevronDown } from 'lucide-react'
import type { AudioTrack } from '../library/audio-library.ts'

export function TrackCredits({ track }: { track: AudioTrack }) {
  // Empty `source` or `notes` leave out their paragraph. The link to the license text hangs on the
  // exact string 'CC-BY-4.0'; another license is shown by name alone.
  const { creator, license, source, notes, bundled } = track
  return (
    <details className="music-credits">
      <summary className="disclosure-summary">
        Credits · {license}
        <ChevronDown className="ico disclosure-chevron" aria-hidden />
      </summary>
      <p>
        {creator} · {license}
      </p>
      {source && <OutsideLink href={source}>Original source</OutsideLink>}
      {license === 'CC-BY-4.0' && (
        <OutsideLink href="https://creativecommons.org/licenses/by/4.0/">Creative Commons Attribution 4.0</OutsideLink>
      )}
      {notes && <p className="whitespace-pre-line">{notes}</p>}
      {!bundled && <p className="hint">License details recorded by you. Coinreckoner does not verify permission.</p>}
    </details>
  )
}

/**
 * Opens a new tab, and `noreferrer` keeps both the referrer and the opener from the page it leads
 * to.
 */
function OutsideLink({ href, children }: { href: string; children: string }) {
  return (
    <p>
      <a className="link" href={href} target="_blank" rel="noreferrer">
        {children} <span className="arrow arrow--out">↗</span>
      </a>
    </p>
  )
}
