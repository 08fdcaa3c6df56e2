import { useHydrated } from '@tanstack/react-router'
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
  // The server draws the page before anything could play, and scripts come before a picture that phones show further down.
  const isReady = useHydrated()
  const isBlocked = isReady && promoAutoplayBlocked()
  const [hasFailed, setFailed] = useState(false)
  const [isPlaying, setPlaying] = useState(false)
  const [hasPlayed, setHasPlayed] = useState(false)

  const play = useCallback(async () => {
    if (!video.current) return
    video.current.muted = true
    await video.current.play()
  }, [])

  useEffect(() => {
    if (!isReady || isBlocked || !video.current) return undefined
    const start = () => void play().catch(() => setFailed(true))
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
  }, [isReady, isBlocked, play])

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
        poster={isReady ? '/media/coinreckoner-promo-poster.webp' : undefined}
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
      {!isReady ? null : (isBlocked || hasFailed) && !hasPlayed ? (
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
  return matches('(prefers-reduced-motion: reduce)') || matches('(width < 43.75rem)') || connection?.saveData === true
}
