import { useSeat } from '#ledger/use-ledger.ts'
import { useShellSlots } from '../frame/shell-slots.ts'
import { type FeatureEntry, type FeatureId, featureRegistry } from '../links/feature-registry.ts'

/** The features that this seat may open, in the order of menus. The DM has no finances of their own. */
export function useOfferedFeatures(): FeatureId[] {
  const dm = useSeat().role === 'dm'
  const { hasScreen } = useShellSlots()
  return (Object.keys(featureRegistry) as FeatureId[]).filter((id) => {
    const entry: FeatureEntry = featureRegistry[id]
    return (dm ? id !== 'finances' : !entry.dm) && hasScreen(`/features/${id}`)
  })
}
