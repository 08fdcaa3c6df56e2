import { type ReactNode, useEffect, useRef, useState } from 'react'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'

interface InformationPanel {
  name: string
  content: ReactNode
}

interface InformationStripProps {
  panels: readonly InformationPanel[]
  /** Another one brings back the first panel. */
  resetKey: string
}

/** What begins a scroll of the user's own. */
const hands = ['wheel', 'pointerdown', 'touchstart', 'keydown']

const leftOf = (element: Element) => element.getBoundingClientRect().left

/** The panel that stands nearest to the strip's beginning. */
function nearestPanel(strip: Element): number {
  const distances = Array.from(strip.children, (panel) => Math.abs(leftOf(panel) - leftOf(strip)))
  return Math.max(0, distances.indexOf(Math.min(...distances)))
}

/** What the DM looks up at a glance, side by side; a phone shows one panel after the other. */
export function InformationStrip({ panels, resetKey }: InformationStripProps) {
  const strip = useRef<HTMLDivElement>(null)
  const [current, setCurrent] = useState(0)
  /** A panel that was asked for stays marked, though the last ones can't reach the beginning. */
  const isLed = useRef(false)
  useEffect(() => {
    const element = strip.current
    if (!element) return undefined
    const follow = () => isLed.current || setCurrent(nearestPanel(element))
    element.scrollTo({ left: 0, behavior: 'instant' })
    element.addEventListener('scroll', follow, { passive: true })
    const letGo = () => {
      isLed.current = false
    }
    for (const hand of hands) element.addEventListener(hand, letGo, { passive: true })
    const sizes = new ResizeObserver(follow)
    sizes.observe(element)
    return () => {
      element.removeEventListener('scroll', follow)
      for (const hand of hands) element.removeEventListener(hand, letGo)
      sizes.disconnect()
    }
  }, [resetKey])

  const jump = (index: number) => {
    const element = strip.current
    const panel = element?.children[index]
    if (!element || !panel) return
    isLed.current = true
    setCurrent(index)
    const isStill = window.matchMedia('(prefers-reduced-motion: reduce)').matches
    element.scrollBy({ left: leftOf(panel) - leftOf(element), behavior: isStill ? 'instant' : 'smooth' })
  }
  return (
    <section className="information" aria-label="Campaign information">
      <div className="section-head">
        <h2 className="heading">Information</h2>
        <SegmentedControl
          label="Jump to information"
          value={current}
          onChange={jump}
          options={panels.map(({ name }, index) => ({ value: index, label: name }))}
        />
      </div>
      <div ref={strip} className="panels">
        {panels.map(({ name, content }, index) => (
          <section
            key={name}
            aria-label={`${name} information`}
            className={index === current ? 'is-current' : undefined}
          >
            {content}
          </section>
        ))}
      </div>
    </section>
  )
}
