import { useCallback, useEffect, useRef, useState } from 'react'

const playSign = 'M6 4v16l14-8z'
const pauseSign = 'M6 4h4v16H6zM14 4h4v16h-4z'

/** Drawn here: as icons that other screens have too, each would be one more file that the page's first words wait for. */
function Sign({ drawing }: { drawing: string }) {
  return (
    <svg viewBox="0 0 24 24" className="ico" fill="currentColor" aria-hidden>
      <path d={drawing} />
    </svg>
  )
}

/** The application in half a minute, without a sound. Nothing of it loads before it plays. */
export function PromoVideo() {
  const video = useRef<HTMLVideoElement>(null)
  const [isBlocked] = useState(promoAutoplayBlocked)
  const [needsStart, setNeedsStart] = useState(isBlocked)
  const [isPlaying, setPlaying] = useState(false)
  const [hasPlayed, setHasPlayed] = useState(false)

  const play = useCallback(async () => {
    if (!video.current) return
    video.current.muted = true
    await video.current.play()
  }, [])

  useEffect(() => {
    if (isBlocked || !video.current) return undefined
    const start = () => void play().catch(() => setNeedsStart(true))
    if (!('IntersectionObserver' in window)) {
      start()
      return undefined
    }
    const observer = new IntersectionObserver((entries) => {
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return
      observer.disconnect()
      start()
    })
    observer.observe(video.current)
    return () => observer.disconnect()
  }, [isBlocked, play])

  const toggle = () => (video.current?.paused ? void play().catch(() => {}) : video.current?.pause())
  return (
    <div className="landing-promo">
      <video
        ref={video}
        muted
        loop
        playsInline
        preload="none"
        width={540}
        height={960}
        poster="/media/coinreckoner-promo-poster.webp"
        aria-label="Coinreckoner in 30 seconds: the website, splitting loot, character sheets, shops and trade, and battle maps"
        onPlay={() => {
          setPlaying(true)
          setHasPlayed(true)
        }}
        onPause={() => setPlaying(false)}
      >
        <source src="/media/coinreckoner-promo.webm" type="video/webm" />
        <source src="/media/coinreckoner-promo.mp4" type="video/mp4" />
      </video>
      {needsStart && !hasPlayed ? (
        <button type="button" className="landing-promo-start" onClick={toggle}>
          <span>
            <Sign drawing={playSign} />
            Play the video
          </span>
        </button>
      ) : (
        <button
          type="button"
          className="landing-promo-toggle"
          aria-label={isPlaying ? 'Pause the video' : 'Play the video'}
          onClick={toggle}
        >
          <Sign drawing={isPlaying ? pauseSign : playSign} />
        </button>
      )}
    </div>
  )
}

/** Some want stillness, and some pay for every megabyte. */
function promoAutoplayBlocked(): boolean {
  const matches = (query: string) => window.matchMedia?.(query).matches ?? false
  const { connection } = navigator as { connection?: { saveData?: boolean } }
  return matches('(prefers-reduced-motion: reduce)') || matches('(max-width: 699px)') || connection?.saveData === true
}
