import type { ReactNode } from 'react'
import { SmallCaps } from './site-marks.tsx'

interface PageHeroProps {
  kicker: string
  title: string
  accent?: string
  children?: ReactNode
}

/** The head of a page of the website. */
export function PageHero({ kicker, title, accent, children }: PageHeroProps) {
  return (
    <section className="page-hero">
      <SmallCaps ornament>{kicker}</SmallCaps>
      <h1>
        {title}
        {accent && <em> {accent}</em>}
      </h1>
      {children}
    </section>
  )
}
