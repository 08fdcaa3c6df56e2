/*
 * Shows one large download in one of three forms: a slip with a button to continue while it is
 * paused, a full screen at first, and a small slip once the user has chosen to wait. The state
 * lives in a store outside of React; the component subscribes to it and acts on it through
 * `continueLargeLoad` and `pauseLargeLoad`. What it remembers itself is which download was sent to
 * the background.
 */
import { useRouter } from '@tanstack/react-router'
import { type CSSProperties, useEffect, useState, useSyncExternalStore } from 'react'
import {
  continueLargeLoad,
  getLargeLoadState,
  isLargeLoadComplete,
  largeLoadPercent,
  largeLoadPercentStep,
  largeLoadPercentText,
  type LargeLoadProgress,
  largeLoadThresholdBytes,
  pauseLargeLoad,
  subscribeLargeLoad,
} from '#platform/large-load.ts'
import { formatMegabytes } from '#platform/megabytes.ts'
import { Button } from '../controls/button.tsx'
import { CampaignLoadingScreen } from './campaign-loading-screen.tsx'
import './campaign-loading.css'

/** Quick downloads show nothing at all. */
const patience = 250

/** Tells how far a large shared campaign has come, and lets the user work or go elsewhere meanwhile. */
export function CampaignLoadingPill({ refreshRoom }: { refreshRoom: () => Promise<unknown> }) {
  // React compares snapshots by identity, so `getLargeLoadState` has to return the same object
  // until something changes; a fresh one at each call would render without end.
  const { loading, paused } = useSyncExternalStore(subscribeLargeLoad, getLargeLoadState)
  const isLarge = loading !== null && loading.totalBytes >= largeLoadThresholdBytes
  const isShown = useLasting(isLarge)
  /** The download that the user lets run in the background. */
  const [background, setBackground] = useState<number>()
  const router = useRouter()

  if (paused !== null && !loading) {
    const resume = () => {
      continueLargeLoad()
      // The room's client tells of its own failures.
      refreshRoom().catch(() => {})
    }
    return (
      <div role="status" data-campaign-loading="paused" data-tone="paper" className="slip loading-pill">
        <p className="small">Loading this large campaign is paused.</p>
        <Button variant="secondary" onClick={resume}>
          Continue loading
        </Button>
      </div>
    )
  }
  // `isShown` may still be true in the render in which the download ends, so `isLarge` is asked as
  // well; it also tells TypeScript that `loading` isn't null.
  if (!isLarge || !isShown) return null
  // `startedAt` tells downloads apart: with 1000 stored, the one that began at 1000 stays a slip,
  // while one that begins at 5000 opens the full screen again.
  if (background === loading.startedAt)
    return (
      <aside
        aria-label="Campaign download"
        data-campaign-loading="background"
        data-tone="paper"
        className="slip loading-pill"
      >
        <p className="small figure">Loading your campaign… {largeLoadPercentText(percentOf(loading))}</p>
        <LoadingProgress progress={loading} />
      </aside>
    )
  const goBack = () => {
    pauseLargeLoad(loading.code)
    // An address that was opened directly has no entry before it to go back to.
    if (router.history.canGoBack()) router.history.back()
    else router.history.push('/?view=home')
  }
  return (
    <CampaignLoadingScreen
      percentText={largeLoadPercentText(percentOf(loading))}
      onGoBack={goBack}
      onKeepWaiting={() => setBackground(loading.startedAt)}
    >
      <LoadingProgress progress={loading} hasDetail />
    </CampaignLoadingScreen>
  )
}

/** Whether something has held for a while. */
function useLasting(holds: boolean): boolean {
  const [lasts, setLasts] = useState(false)
  // A download of 200 ms ends before the timer fires, and the cleanup clears it, so nothing
  // appears; one of 900 ms shows from about 250 ms on.
  useEffect(() => {
    if (!holds) return undefined
    const timer = setTimeout(() => setLasts(true), patience)
    return () => {
      clearTimeout(timer)
      setLasts(false)
    }
  }, [holds])
  return lasts
}

function percentOf(progress: LargeLoadProgress): number {
  return largeLoadPercent(progress.loadedBytes, progress.totalBytes, isLargeLoadComplete(progress))
}

function LoadingProgress({ progress, hasDetail = false }: { progress: LargeLoadProgress; hasDetail?: boolean }) {
  const percent = percentOf(progress)
  const { loadedBytes, totalBytes, loadedSections, totalSections } = progress
  const size = `${formatMegabytes(loadedBytes)} of ${formatMegabytes(totalBytes)}`
  // Assistive technology gets this through `aria-valuetext` in either case; `hasDetail` decides
  // only whether it is printed as well.
  const detail = `${size} · ${loadedSections} of ${totalSections} parts`
  return (
    <>
      <div
        role="progressbar"
        aria-label="Campaign download"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent}
        aria-valuetext={`${percent}% · ${detail}`}
        className="progress"
        style={{ '--at': `${percent}%` } as CSSProperties}
      >
        <i className="loading-bar" />
      </div>
      {hasDetail && <p className="small hint figure">{detail}</p>}
      <p role="status" className="read-aloud">
        Loading your campaign: {largeLoadPercentStep(percent)}% loaded.
      </p>
    </>
  )
}
