import { type RefObject, useEffect } from 'react'

/** A phone on its side: the only window too low for a header that stays. */
const lowWindow = '(orientation: landscape) and (height <= 31.25rem)'
const leastMove = 8

/** Whether the header is out of the way after a scroll from one place to another. */
export function isHeaderAway(was: boolean, lastY: number, y: number, headerHeight: number): boolean {
  if (y <= headerHeight) return false
  if (Math.abs(y - lastY) <= leastMove) return was
  return y > lastY
}

/** Takes the header away while somebody reads on, and brings it back when they scroll up or go to it. */
export function useHeaderAway(header: RefObject<HTMLElement | null>, isOn: boolean): void {
  useEffect(() => {
    const bar = header.current
    if (!isOn || !bar) return undefined
    const low = window.matchMedia(lowWindow)
    let isAway = false
    // Known from the first scroll on: asking a screen that has just been drawn would lay it out twice.
    let lastY: number | undefined
    let frame = 0
    const show = (away: boolean) => {
      isAway = away
      bar.toggleAttribute('data-scrolled-away', away)
      lastY = window.scrollY
    }
    const settle = () => {
      frame = 0
      const y = window.scrollY
      show(low.matches && isHeaderAway(isAway, lastY ?? y, y, bar.offsetHeight || 64))
    }
    const follow = () => {
      frame ||= requestAnimationFrame(settle)
    }
    const bringBack = () => show(false)
    window.addEventListener('scroll', follow, { passive: true })
    low.addEventListener('change', bringBack)
    bar.addEventListener('focusin', bringBack)
    return () => {
      cancelAnimationFrame(frame)
      window.removeEventListener('scroll', follow)
      low.removeEventListener('change', bringBack)
      bar.removeEventListener('focusin', bringBack)
      bar.removeAttribute('data-scrolled-away')
    }
  }, [header, isOn])
}
