/*
 * Shows the chase as an endless loop. React draws the figures once; after that `animate` asks
 * `chaseSceneAt` for the places on each frame and writes them straight to the elements, found by
 * their `data-figure`. Leaving the screen stops the loop.
 */
import { useEffect, useRef } from 'react'
import { HunterFigure, RogueFigure, TravellerFigure } from './loader-figures.tsx'
import { chaseSceneAt, coinCount, loopTime } from './loot-loader-motion.ts'
import { Pixels } from './pixels.tsx'

const coins = Array.from({ length: coinCount }, (_, coin) => coin)

/** A traveller hauls a sack that drops coins, and a rogue picks them up. */
export function LootLoader() {
  const track = useRef<HTMLSpanElement>(null)
  // The effect returns the function that stops the animation, so React calls it on unmounting.
  useEffect(() => (track.current ? animate(track.current) : undefined), [])
  return (
    <span ref={track} className="loot-track" aria-hidden="true">
      <span data-figure="hunter" hidden>
        <HunterFigure />
      </span>
      {coins.map((coin) => (
        <span key={coin} data-figure="coin" hidden>
          <svg width="8" height="7" viewBox="0 0 8 7" shapeRendering="crispEdges">
            <Pixels fill="#74500f" at="2,0,4,7 1,1,6,5 0,2,8,3" />
            <Pixels fill="#e0b04c" at="2,1,4,5 1,2,6,3" />
            <Pixels fill="#f7dd96" at="2,1,2,1 1,2,1,2" />
          </svg>
        </span>
      ))}
      <span data-figure="rogue">
        <RogueFigure />
      </span>
      <span data-figure="traveller">
        <TravellerFigure />
      </span>
    </span>
  )
}

/** Moves the figures on every frame, past React: nothing else of the screen changes. Gives the way to stop. */
function animate(track: HTMLElement): () => void {
  const figures = (name: string) => Array.from(track.querySelectorAll<HTMLElement>(`[data-figure=${name}]`))
  const [[traveller], [rogue], [hunter], coinElements] = [
    figures('traveller'),
    figures('rogue'),
    figures('hunter'),
    figures('coin'),
  ]
  // No place means hidden. Without `y`, the figure stays at its own height.
  const place = (element: HTMLElement | undefined, at: { x: number; y?: number } | undefined) => {
    if (!element) return
    element.hidden = !at
    if (at) element.style.transform = `translate(${at.x}px, ${at.y ?? 0}px)`
  }
  const still = window.matchMedia('(prefers-reduced-motion: reduce)')
  const start = performance.now()
  let frame = 0

  const draw = () => {
    // Starts over after `loopTime`: 16.5 seconds after the start, the scene is again that of 1.5.
    const time = ((performance.now() - start) / 1000) % loopTime
    // Read anew on every frame, like the motion setting below, so a resized window or a changed
    // setting takes effect at once.
    const width = track.clientWidth
    track.dataset.loopTime = time.toFixed(2)
    const scene = chaseSceneAt(time, width)
    const isStill = still.matches
    // With reduced motion the two walkers stand near the middle, at 220 and 110 on a track of 600,
    // without rider or coins.
    place(traveller, { x: isStill ? width / 2 - 80 : scene.traveller })
    place(rogue, { x: isStill ? width / 2 - 190 : scene.rogue })
    place(hunter, isStill || scene.hunter === undefined ? undefined : { x: scene.hunter })
    // Elements and scene match by index; both are made from `coinCount`.
    coinElements.forEach((element, coin) => place(element, isStill ? undefined : scene.coins[coin]))
    rogue?.classList.toggle('collecting', !isStill && scene.collecting)
    // `frame` has to hold the latest request, since that is the one to cancel.
    frame = requestAnimationFrame(draw)
  }
  draw()
  return () => cancelAnimationFrame(frame)
}
