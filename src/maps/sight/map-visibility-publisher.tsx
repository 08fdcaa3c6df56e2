import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { inOneWindow } from '#platform/in-one-window.ts'
import { useStored } from '#platform/store.ts'
import { toast } from '#platform/toasts.ts'
import { failureText } from '#platform/failure-text.ts'
import { getWholeTable, subscribeSnapshot } from '#ledger/snapshot.ts'
import { useRoomLink } from '#ledger/use-ledger.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { isShownInFrames, missingFrameAudiences } from '#model/view/world/missing-frames.ts'
import { dropUnnamedMedia } from '#storage/map-assets/drop-unnamed-media.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { cleanEarlierMedia } from '../media/clean-earlier-media.ts'
import { keepOriginals } from '../media/keep-originals.ts'
import {
  failureNotice,
  playerViewStatus,
  renderDelay,
  type RenderEvent,
  renderStatusReducer,
} from './player-view-status.ts'
import { countMissingViews, publishPlayerViews } from './publish-player-views.ts'
import { usePlayersSee } from './use-players-see.ts'
import { useUnseenNews } from './use-unseen-news.ts'

/** A connection that was lost comes back, and nobody thinks of a button then. */
const nextTryMs = 30_000

/** Keeps players' pictures of maps up to date that hide something. The device that has the maps draws them. */
export function MapVisibilityPublisher() {
  const wanted = useSyncExternalStore(subscribeSnapshot, () => {
    const table = getWholeTable()
    return table && wantedViews(table)
  })
  const { joined, code, viewOnly = false, pending = 0 } = useRoomLink()
  useUnseenNews(() => readWorld(getWholeTable()?.journal.world).maps.some(isShownInFrames))
  const [tries, setTries] = useState(0)
  const lastWanted = useRef(wanted)
  useEffect(() => {
    playerViewStatus.onRetry(() => {
      tell({ kind: 'retry', at: performance.now() })
      setTries((count) => count + 1)
    })
    return () => {
      playerViewStatus.onRetry(undefined)
      playerViewStatus.write({ phase: 'idle' })
      toast.dismiss(toastId)
    }
  }, [])
  const { error } = useStored(playerViewStatus)
  const seen = usePlayersSee()
  useEffect(() => {
    if (!error || !seen) toast.dismiss(toastId)
    else
      toast.error(failureNotice(error, seen), {
        id: toastId,
        duration: Infinity,
        action: { label: 'Retry player view', onClick: playerViewStatus.retry },
      })
  }, [error, seen])
  useEffect(() => {
    const cycle = new AbortController()
    let nextTry: ReturnType<typeof setTimeout> | undefined
    const keepUp = async () => {
      try {
        // Once the room has a change, or a picture that was just published, there is nothing new to wait for.
        const isNews =
          lastWanted.current !== wanted || !['waiting', 'rendering'].includes(playerViewStatus.read().phase)
        lastWanted.current = wanted
        tell({ kind: isNews ? 'change' : 'done', at: performance.now(), missing: countMissingViews() })
        const delay = renderDelay(playerViewStatus.read(), performance.now())
        // What this device alone has done yet is nothing for players.
        if (viewOnly || pending > 0) return
        if (delay === undefined) {
          await alone(cycle.signal, () => tidyMedia(cycle.signal))
          // It may take minutes, and no picture waits for it.
          return await keepOriginals()
        }
        await new Promise((done) => setTimeout(done, delay))
        if (cycle.signal.aborted) return
        await alone(cycle.signal, async () => {
          tell({ kind: 'start', at: performance.now() })
          await publishPlayerViews(cycle.signal)
        })
        if (!cycle.signal.aborted) tell({ kind: 'done', at: performance.now(), missing: countMissingViews() })
      } catch (fault) {
        if (cycle.signal.aborted) return
        tell({ kind: 'fail', at: performance.now(), error: failureText(fault, 'Player visibility could not update.') })
        nextTry = setTimeout(() => setTries((count) => count + 1), nextTryMs)
      }
    }
    void keepUp()
    return () => {
      cycle.abort()
      clearTimeout(nextTry)
    }
  }, [wanted, joined, code, viewOnly, pending, tries])
  return null
}

async function tidyMedia(signal: AbortSignal): Promise<void> {
  await dropUnnamedMedia()
  // What a change of the map came in the way of, the next quiet moment brings.
  await cleanEarlierMedia(signal).catch(() => undefined)
}

/** Another text whenever there is something else to draw. A picture that was just published changes nothing. */
const wantedViews = remembered((table: CampaignTable): string => {
  const maps = readWorld(table.journal.world).maps.filter(isShownInFrames)
  const isMissing = maps.some((map) => missingFrameAudiences(table, map).length > 0)
  return JSON.stringify([isMissing, maps.map(({ id, tabletop }) => [id, tabletop?.revision, tabletop?.drawing])])
})

function tell(event: RenderEvent): void {
  playerViewStatus.write(renderStatusReducer(playerViewStatus.read(), event))
}

/** Of several windows, one draws. */
const alone = (signal: AbortSignal, action: () => Promise<void>) =>
  inOneWindow(`coinreckon-map-views:${getActiveCampaignId()}`, signal, action)

const toastId = 'player-view'
