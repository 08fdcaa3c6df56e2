import type { ReactNode } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { ArrowLink } from '../links/arrow-link.tsx'
import { type FeatureId, featureTitle } from '../links/feature-registry.ts'
import { isOpenTo } from '../links/is-open-to.ts'

interface FeatureLinkProps {
  feature: FeatureId
  /** Where on its screen, as addresses name it. */
  anchor?: string
  /** Without a text of its own, the link names the feature. */
  children?: ReactNode
}

/** Leads to a feature's screen, which knows the way back; nothing for players where the screen is the DM's. */
export function FeatureLink({ feature, anchor, children }: FeatureLinkProps) {
  const dm = useSeat().role === 'dm'
  const href = `/features/${feature}`
  if (!isOpenTo(href, dm)) return null
  return (
    <ArrowLink href={anchor ? `${href}#${anchor}` : href}>{children ?? `Open ${featureTitle(feature, dm)}`}</ArrowLink>
  )
}
