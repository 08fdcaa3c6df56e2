import { type ReactNode, useContext, useEffect, useState, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { Pause, Play } from 'lucide-react'
import { mapAssetBlob } from '#contract/maps/map-asset.ts'
import { failureText } from '#ledger/run.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import type { MapMediaRef } from '#model/records/world/map-media.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { mapTabletopSettings } from '#model/records/world/tabletop-settings.ts'
import { isRedactedMapImage } from '#model/view/world/player-map-view.ts'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { loadMapAsset } from '#rooms/map-assets.ts'
import { getRoomImageLoads, subscribeRoomImageLoads } from '#storage/device/room/room-images.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { Button } from '#ui/controls/button.tsx'
import { PortalContainerContext } from '#ui/dialogs/portal-container.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import './map-artwork.css'

interface MapArtworkProps {
  map: MapRecord
  /** Hears the picture's width divided by its height, as soon as that is known. */
  onRatio?: (ratio: number) => void
  /** Films and moving pictures can be played. */
  animated?: boolean
  /** The buttons and messages stand in the frame around the map, and not on the picture. */
  controlsInWorkspace?: boolean
}

/** A map's picture: the small one at once, then the file itself, or what a player sees of it. */
export function MapArtwork(props: MapArtworkProps) {
  const { map } = props
  const { role, purseIds } = useSeat()
  const [tries, setTries] = useState(0)
  const { media, frames } = mapTabletopSettings(map)
  const named = [media, ...(role === 'dm' ? [] : frames.map((frame) => frame.media))].filter(
    (each) => each !== undefined,
  )
  const files = named.filter(({ id }, place) => named.findIndex((each) => each.id === id) === place)
  const shown = [getActiveCampaignId(), role, purseIds, map.id, files.map(({ id, sha256 }) => [id, sha256]), tries]
  // Whatever was loaded for another map, or another seat, goes with its key.
  return (
    <Artwork
      key={JSON.stringify(shown)}
      {...props}
      files={files}
      isDm={role === 'dm'}
      retry={() => setTries(tries + 1)}
    />
  )
}

interface ArtworkProps extends MapArtworkProps {
  files: readonly MapMediaRef[]
  isDm: boolean
  retry: () => void
}

function Artwork({ map, files, isDm, retry, onRatio, animated = true, controlsInWorkspace = false }: ArtworkProps) {
  const { addresses, error: loadError } = useMapFiles(map.id, files)
  const [previewError, setPreviewError] = useState('')
  const [isPlaying, setPlaying] = usePlaying()
  const imageLoads = useSyncExternalStore(subscribeRoomImageLoads, getRoomImageLoads)
  const { media } = mapTabletopSettings(map)
  const isFilm = media?.mime.startsWith('video/') ?? false
  const isMoving = isFilm || media?.animated === true
  const isShowing = !isMoving || (animated && isPlaying)
  const tellRatio = (width: number, height: number) => {
    const [across, down] = media ? [media.width, media.height] : [width, height]
    onRatio?.(across > 0 && down > 0 ? across / down : 1)
  }
  const error = loadError || previewError
  return (
    <>
      <div className="map-art">
        <img
          src={map.image}
          alt={map.name}
          draggable={false}
          onLoad={({ currentTarget }) => tellRatio(currentTarget.naturalWidth, currentTarget.naturalHeight)}
          onError={() => {
            tellRatio(1, 1)
            const advice = isDm ? 'Review its image in Settings.' : 'Ask the DM to check its artwork.'
            setPreviewError(`Map preview could not load. ${advice}`)
          }}
        />
        {!isFilm &&
          isShowing &&
          addresses.map((address) => (
            <img
              key={address}
              src={address}
              alt=""
              aria-hidden
              draggable={false}
              onLoad={({ currentTarget }) => tellRatio(currentTarget.naturalWidth, currentTarget.naturalHeight)}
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
        {isMoving && animated && addresses.length > 0 && (
          <Button variant="secondary" aria-pressed={isPlaying} onClick={() => setPlaying(!isPlaying)}>
            {isPlaying ? <Pause className="ico" aria-hidden /> : <Play className="ico" aria-hidden />}
            {isPlaying ? 'Pause map animation' : 'Play map animation'}
          </Button>
        )}
        {files.length === 0 && <ErrorLine>{error}</ErrorLine>}
        {files.length > 0 && addresses.length === 0 && <p role="status">{error || 'Loading detailed map…'}</p>}
        {files.length > 0 && addresses.length === 0 && error && (
          <Button variant="secondary" onClick={retry}>
            Retry map artwork
          </Button>
        )}
        {imageLoads > 0 && <p role="status">Loading map artwork…</p>}
        {!isDm && files.length === 0 && isRedactedMapImage(map) && (
          <p role="status" data-awaiting-render>
            Waiting for the DM's device to update the map…
          </p>
        )}
      </Controls>
    </>
  )
}

/** Stands on the map, whose own hands must not feel what is pressed here. */
function Controls({ inWorkspace, children }: { inWorkspace: boolean; children: ReactNode }) {
  const frame = useContext(PortalContainerContext)
  const controls = (
    <div className="map-media-controls" role="presentation" onPointerDown={(event) => event.stopPropagation()}>
      {children}
    </div>
  )
  return inWorkspace && frame ? createPortal(controls, frame) : controls
}

/** The addresses of a map's files once all are there; they are given back when nobody shows them any more. */
function useMapFiles(mapId: string, files: readonly MapMediaRef[]) {
  const [wanted] = useState({ mapId, files })
  const [addresses, setAddresses] = useState<readonly string[]>([])
  const [error, setError] = useState('')
  useEffect(() => {
    let isLeft = false
    const made: string[] = []
    const load = async () => {
      for (const file of wanted.files) {
        const picture = await mapAssetBlob(await loadMapAsset(wanted.mapId, file))
        if (isLeft) return
        made.push(URL.createObjectURL(picture))
      }
      setAddresses(made)
    }
    load().catch((fault: unknown) => {
      if (!isLeft) setError(failureText(fault, 'Map artwork could not load.'))
    })
    return () => {
      isLeft = true
      for (const address of made) URL.revokeObjectURL(address)
    }
  }, [wanted])
  return { addresses, error }
}

/** Nothing moves by itself, and whatever moves stops for somebody who asks for stillness. */
function usePlaying() {
  const isStill = useMediaQuery('(prefers-reduced-motion: reduce)')
  const [wasStill, setWasStill] = useState(isStill)
  const [isPlaying, setPlaying] = useState(false)
  if (isStill !== wasStill) {
    setWasStill(isStill)
    if (isStill) setPlaying(false)
  }
  return [isPlaying, setPlaying] as const
}
