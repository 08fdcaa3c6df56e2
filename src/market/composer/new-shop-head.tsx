import type { ReactNode } from 'react'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { TextLink } from '#shell/links/text-link.tsx'
import './composer.css'

/** Stands there before the catalog is read; the button for another shop comes with it. */
export function NewShopHead({ children }: { children?: ReactNode }) {
  return (
    <FeatureHeader
      className="composer-head"
      eyebrow="Shops & trade"
      title="Create a shop"
      subtitle="Type, wealth, and stock."
    >
      <TextLink href="/market" returnLink>
        <span className="arrow arrow--back">←</span> Market
      </TextLink>
      <p className="small hint">Built from the catalog. Shuffle picks a new name, owner, location, and stock.</p>
      {children}
    </FeatureHeader>
  )
}
