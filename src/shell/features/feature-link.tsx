import type { ReactNode } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { useShellSlots } from '../frame/shell-slots.ts'
import { AppLink } from '../links/app-link.tsx'
import { type FeatureId, featureTitle } from '../links/feature-registry.ts'

interface FeatureLinkProps {
  feature: FeatureId
  /** Without a text of its own, the link names the feature. */
  children?: ReactNode
}

/** Leads to a feature's screen, which knows the way back; nothing while the feature has none. */
export function FeatureLink({ feature, children }: FeatureLinkProps) {
  const { hasScreen } = useShellSlots()
  const dm = useSeat().role === 'dm'
  const href = `/features/${feature}`
  if (!hasScreen(href)) return null
  return (
    <AppLink href={href} className="link">
      {children ?? `Open ${featureTitle(feature, dm)}`} <span className="arrow">→</span>
    </AppLink>
  )
}
