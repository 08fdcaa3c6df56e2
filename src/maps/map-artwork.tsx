import { type ReactNode, useContext, useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { Pause, Play } from 'lucide-react'
import { mapAssetBlob } from '#contract/maps/map-asset.ts'
import { failureText } from '#platform/failure-text.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { Refusal } from '#model/base/refusal.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { isStillOpen, mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { seesNothing } from '#model/rules/maps/sight.ts'
import { redactedMapImage } from '#model/view/world/player-map-view.ts'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { useTakesLong } from '#platform/use-takes-long.ts'
import { whileSeen } from '#platform/while-seen.ts'
import { useChanged } from '#platform/use-changed.ts'
import { loadMapAsset } from '#rooms/map-assets.ts'
import { loadRoomClient } from '#rooms/resume-room.ts'
import { getRoomState } from '#rooms/room-state-store.ts'
import { getRoomImageLoads, subscribeRoomImageLoads } from '#storage/device/room/room-images.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { Button } from '#ui/controls/button.tsx'
import { PortalContainerContext } from '#ui/dialogs/portal-container.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useMapPicture } from './map-picture.tsx'
import { noticeDelay } from './sight/player-view-status.ts'
import './map-artwork.css'

interface MapArtworkProps {
  map: MapRecord
  /** Hears the picture's width divided by its height, as soon as that is known. */
  onRatio?: (ratio: number) => void
  /** The buttons and messages stand in the frame around the map, and not on the picture. */
  controlsInWorkspace?: boolean
}

/** A map's picture: the small one at once, then the file itself, or what a player sees of it. */
export function MapArtwork(props: MapArtworkProps) {
  const { role, purseIds } = useSeat()
  // Whatever was loaded for another map, or another seat, goes with its key.
  const key = JSON.stringify([getActiveCampaignId(), role, purseIds, props.map.id])
  return <Artwork key={key} {...props} isDm={role === 'dm'} />
}

function Artwork({ map, isDm, onRatio, controlsInWorkspace = false }: MapArtworkProps & { isDm: boolean }) {
  const [tries, setTries] = useState(0)
  /** Nothing but what is drawn for this player: the map's own picture is a single black pixel. */
  const isCovered = map.image === redactedMapImage
  const isAwaiting = isCovered && !isDm && awaitsView(map)
  const picture = useMapPicture(map.image)
  const isLeftBehind = useLeftBehind(map, isAwaiting)
  useSoonerNews(isAwaiting, mapTabletopSettings(map).revision)
  const files = isLeftBehind ? [] : filesOf(map, isDm)
  const { addresses, error: loadError } = useMapFiles(map, { files, isCovered, tries })
  useGuessedRatio(map, isCovered && files.length === 0, onRatio)
  const [previewError, setPreviewError] = useState('')
  const [isPlaying, setPlaying] = usePlaying()
  const imageLoads = useSyncExternalStore(subscribeRoomImageLoads, getRoomImageLoads)
  const { media } = mapTabletopSettings(map)
  const isFilm = media?.mime.startsWith('video/') ?? false
  const isMoving = isFilm || media?.animated === true
  const isShowing = !isMoving || isPlaying
  const tellRatio = (width: number, height: number) => {
    const [across, down] = media ? [media.width, media.height] : [width, height]
    onRatio?.(across > 0 && down > 0 ? across / down : 1)
  }
  const error = loadError || previewError
  return (
    <>
      <div className="map-art" data-covered={isCovered || undefined}>
        {!isCovered && picture !== undefined && (
          <img
            src={picture}
            alt={map.name}
            onLoad={({ currentTarget }) => tellRatio(currentTarget.naturalWidth, currentTarget.naturalHeight)}
            onError={() => {
              tellRatio(1, 1)
              const advice = isDm ? 'Review its image in Settings.' : 'Ask the DM to check its artwork.'
              setPreviewError(`Map preview could not load. ${advice}`)
            }}
          />
        )}
        {!isFilm &&
          isShowing &&
          addresses.map((address, place) => (
            <img
              // The same element shows the last picture until the next one is there.
              // oxlint-disable-next-line react/no-array-index-key
              key={place}
              src={address}
              alt={isCovered && place === 0 ? map.name : ''}
              aria-hidden={!isCovered || place > 0}
              onLoad={({ currentTarget }) => {
                tellRatio(currentTarget.naturalWidth, currentTarget.naturalHeight)
                currentTarget.decode().then(
                  () => currentTarget.classList.add('is-drawn'),
                  // Another picture has taken its place, and loads as well.
                  () => undefined,
                )
              }}
            />
          ))}
        {isFilm && isShowing && addresses[0] !== undefined && (
          <video
            src={addresses[0]}
            muted
            loop
            playsInline
            autoPlay
            aria-hidden
            onLoadedMetadata={({ currentTarget }) => onRatio?.(currentTarget.videoWidth / currentTarget.videoHeight)}
          />
        )}
      </div>
      <Controls inWorkspace={controlsInWorkspace}>
        {isMoving && addresses.length > 0 && (
          <Button variant="secondary" aria-pressed={isPlaying} onClick={() => setPlaying(!isPlaying)}>
            {isPlaying ? <Pause className="ico" aria-hidden /> : <Play className="ico" aria-hidden />}
            {isPlaying ? 'Pause map animation' : 'Play map animation'}
          </Button>
        )}
        {files.length === 0 && <ErrorLine>{error}</ErrorLine>}
        {files.length > 0 && (error || addresses.length === 0) && (
          <p role="status">{error || 'Loading detailed map…'}</p>
        )}
        {files.length > 0 && error && (
          <Button variant="secondary" onClick={() => setTries(tries + 1)}>
            Retry map artwork
          </Button>
        )}
        {(imageLoads > 0 || picture === undefined) && <p role="status">Loading map artwork…</p>}
        {isAwaiting && <Waiting />}
      </Controls>
    </>
  )
}

/** Stands on the map, whose own hands must not feel what is pressed here. */
function Controls({ inWorkspace, children }: { inWorkspace: boolean; children: ReactNode }) {
  // Below the panels, which lie there too: their heads have to be seen.
  const chart = useContext(PortalContainerContext)?.querySelector('.map-chart')
  const controls = (
    <div className="map-media-controls" role="presentation" onPointerDown={(event) => event.stopPropagation()}>
      {children}
    </div>
  )
  return inWorkspace && chart ? createPortal(controls, chart) : controls
}

function filesOf(map: MapRecord, isDm: boolean): MapMediaRef[] {
  const { media, frames } = mapTabletopSettings(map)
  const named = [media, ...(isDm ? [] : frames.map((frame) => frame.media))].filter((each) => each !== undefined)
  return named.filter(({ id }, place) => named.findIndex((each) => each.id === id) === place)
}

/** Whether the DM's device still has to draw what a player sees of a map as it is now. Of what is all dark, it may not have to. */
function awaitsView(map: MapRecord): boolean {
  const { frames, revision } = mapTabletopSettings(map)
  return (frames.length === 0 && !seesNothing(map)) || frames.some((frame) => frame.revision !== revision)
}

/** So long a player goes on seeing what their character has just left. */
const longestLookBack = 10_000

/** Whether characters walk on and no new picture comes: the last one shows what they see no longer. */
function useLeftBehind(map: MapRecord, isAwaiting: boolean): boolean {
  const { frames, vision } = mapTabletopSettings(map)
  const shown = frames.map(({ id }) => id).join()
  const [left, setLeft] = useState('')
  const isWalking = isAwaiting && vision !== 'off'
  useEffect(() => {
    if (!isWalking) return undefined
    const timer = setTimeout(setLeft, longestLookBack, shown)
    return () => clearTimeout(timer)
  }, [isWalking, shown])
  return isWalking && shown !== '' && left === shown
}

/** The DM's device draws within a second or so: whoever waits for that asks the room again before it is time. */
const soonerAsks = [400, 900, 1400]

function useSoonerNews(isAwaiting: boolean, revision: number): void {
  useEffect(() => {
    if (!isAwaiting || !getRoomState().joined) return undefined
    // What goes wrong, the next regular look at the room tells.
    const ask = () =>
      loadRoomClient()
        .then((client) => client.pollRoom())
        .catch(() => undefined)
    const timers = soonerAsks.map((pause) => setTimeout(() => void ask(), pause))
    return () => {
      for (const timer of timers) clearTimeout(timer)
    }
  }, [isAwaiting, revision])
}

/** The next picture is mostly there before anybody would read of it. */
function Waiting() {
  const [isLong, setLong] = useState(false)
  useEffect(() => {
    const timer = setTimeout(setLong, noticeDelay, true)
    return () => clearTimeout(timer)
  }, [])
  return (
    <p role="status" data-awaiting-render>
      {isLong && "Waiting for the DM's device to update the map…"}
    </p>
  )
}

/** Until there is any picture, a map is as wide as its squares make it. */
function useGuessedRatio({ grid }: MapRecord, isUnknown: boolean, onRatio: MapArtworkProps['onRatio']) {
  const [wasUnknown] = useState(isUnknown)
  const tell = useEffectEvent(() => onRatio?.(grid ? (grid.columns * grid.height) / (grid.rows * grid.width) : 1))
  useEffect(() => {
    if (wasUnknown) tell()
  }, [wasUnknown])
}

interface WantedFiles {
  files: readonly MapMediaRef[]
  isCovered: boolean
  tries: number
}

interface LoadedFiles {
  names: string
  addresses: readonly string[]
  hasFilm?: boolean
  error: string
  /** Of pictures of what a player sees: the revision that the oldest of them shows. */
  revision?: number | undefined
}

const nothing: LoadedFiles = { names: '', addresses: [], error: '' }

/**
 * So long a player goes on seeing what was covered, from when this device hears of it: mostly the next picture is there by
 * then, and the map doesn't go dark with every stroke of the fog. It may have been covered for two seconds already.
 */
const longestAfterCovering = 700

/** The addresses of a map's files once all are there; they are given back when nobody shows them any more. */
function useMapFiles(map: MapRecord, { files, isCovered, tries }: WantedFiles) {
  const settings = mapTabletopSettings(map)
  const names = JSON.stringify([files.map(({ id, sha256 }) => [id, sha256]), isCovered, tries])
  const revision = isCovered ? Math.min(...settings.frames.map((frame) => frame.revision)) : undefined
  const [loaded, setLoaded] = useState(nothing)
  // The next picture may be the same file.
  if (loaded.names === names && loaded.revision !== revision) setLoaded({ ...loaded, revision })
  /** Until the next picture is there, the last one goes on showing: but nothing that was covered since. */
  const isOpen =
    isCovered &&
    files.length > 0 &&
    loaded.revision !== undefined &&
    isStillOpen(settings, { revision: loaded.revision })
  const isCurrent = loaded.names === names
  const isOverdue = useTakesLong(isCovered && !isOpen && !isCurrent, longestAfterCovering)
  const load = useEffectEvent(async () => {
    const pictures: Blob[] = []
    for (const file of files) pictures.push(await mapAssetBlob(await loadMapAsset(map.id, file)))
    return pictures
  })
  const show = useEffectEvent((pictures: readonly Blob[], error = '') => {
    if (error && isOpen) setLoaded({ ...loaded, error })
    else {
      const addresses = pictures.map((picture) => URL.createObjectURL(picture))
      setLoaded({ names, addresses, hasFilm: pictures.some(({ type }) => type.startsWith('video/')), error, revision })
    }
  })
  const isNothing = isCovered && files.length === 0
  useEffect(() => {
    if (isNothing) return undefined
    let isLeft = false
    let stopWaiting = () => {}
    const fetchPictures = () =>
      load().then(
        (pictures) => !isLeft && show(pictures),
        (fault: unknown) => {
          if (isLeft) return
          show([], failureText(fault, 'Map artwork could not load.'))
          // A line that broke comes back, mostly while everybody looks at the map.
          if (!(fault instanceof Refusal)) stopWaiting = whileSeen(tryAgain)
        },
      )
    const tryAgain = () => {
      stopWaiting()
      void fetchPictures()
    }
    void fetchPictures()
    return () => {
      isLeft = true
      stopWaiting()
    }
  }, [names, isNothing])
  const { addresses } = loaded
  useEffect(
    () => () => {
      for (const address of addresses) URL.revokeObjectURL(address)
    },
    [addresses],
  )
  return isCurrent || isOpen || (isCovered && !isOverdue && !loaded.hasFilm) ? loaded : nothing
}

/** Nothing moves by itself, and whatever moves stops for somebody who asks for stillness. */
function usePlaying() {
  const isStill = useMediaQuery('(prefers-reduced-motion: reduce)')
  const [isPlaying, setPlaying] = useState(false)
  if (useChanged(isStill) && isStill) setPlaying(false)
  return [isPlaying, setPlaying] as const
}
