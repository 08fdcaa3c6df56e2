import type { ReactNode } from 'react'
import camp from '#shell/scenery/drawings/camp.svg?no-inline'
import village from '#shell/scenery/drawings/village-square.svg?no-inline'
import { SmallCaps } from './site-marks.tsx'

interface PageHeroProps {
  kicker: string
  title: string
  accent?: string
  children?: ReactNode
  /** The drawings left and right of the title: files with a group named "scene", looking right. */
  scenes?: readonly [left: string, right: string]
}

/** The head of a page of the website. */
export function PageHero({ kicker, title, accent, children, scenes = [camp, village] }: PageHeroProps) {
  return (
    <section className="page-hero">
      {scenes.map((scene) => (
        <svg key={scene} viewBox="0 0 1200 200" preserveAspectRatio="xMaxYMax slice" aria-hidden>
          <use href={`${scene}#scene`} />
        </svg>
      ))}
      <SmallCaps ornament>{kicker}</SmallCaps>
      <h1>
        {title}
        {accent && <em> {accent}</em>}
      </h1>
      {children}
    </section>
  )
}
