import { type ComponentProps, useEffect, useState } from 'react'
import { isRoomImageRef } from '#contract/rooms/room-images.ts'
import { whileSeen } from '#platform/while-seen.ts'
import { loadRoomClient } from '#rooms/resume-room.ts'

/**
 * A map's small picture. A player's device has only its name until somebody looks at it: what the line couldn't bring is
 * asked for again.
 */
export function useMapPicture(image: string, isSeen = true): string | undefined {
  const [loaded, setLoaded] = useState({ image: '', picture: '' })
  const isThere = !isRoomImageRef(image) || loaded.image === image
  const isWanted = isSeen && !isThere
  useEffect(() => {
    if (!isWanted) return undefined
    let isLeft = false
    const load = async () => {
      const { loadRoomImage } = await loadRoomClient()
      const picture = await loadRoomImage(image)
      if (!isLeft) setLoaded({ image, picture })
    }
    const attempt = () => void load().catch(() => undefined)
    attempt()
    const stop = whileSeen(attempt)
    return () => {
      isLeft = true
      stop()
    }
  }, [image, isWanted])
  if (!isThere) return undefined
  return loaded.image === image ? loaded.picture : image
}

/** The same among many, of which only some are in sight. */
export function MapPicture({ src, alt, ...shown }: ComponentProps<'img'> & { src: string; alt: string }) {
  const [element, setElement] = useState<HTMLImageElement | null>(null)
  const [isSeen, setSeen] = useState(false)
  const isWatched = isRoomImageRef(src) && !isSeen
  useEffect(() => {
    if (!element || !isWatched) return undefined
    const observer = new IntersectionObserver((entries) => setSeen(entries.some((entry) => entry.isIntersecting)))
    observer.observe(element)
    return () => observer.disconnect()
  }, [element, isWatched])
  return <img ref={setElement} src={useMapPicture(src, isSeen)} alt={alt} loading="lazy" {...shown} />
}
