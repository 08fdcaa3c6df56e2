import { type FeatureId, featureRegistry } from '../links/feature-registry.ts'
import { isOpenTo } from '../links/is-open-to.ts'

export const featureIds = Object.keys(featureRegistry) as FeatureId[]

/** The features that menus offer, in their order. The DM has no finances of their own. */
export function offeredFeatures(dm: boolean): FeatureId[] {
  return featureIds.filter((id) => (dm ? id !== 'finances' : isOpenTo(`/features/${id}`, dm)))
}
