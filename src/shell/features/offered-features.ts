import { groupBy } from '#model/base/group-by.ts'
import { type FeatureId, featureRegistry } from '../links/feature-registry.ts'
import { isOpenTo } from '../links/is-open-to.ts'

export const featureIds = Object.keys(featureRegistry) as FeatureId[]

/** The features that menus offer, in their order. The DM has no finances of their own. */
export function offeredFeatures(dm: boolean): FeatureId[] {
  return featureIds.filter((id) => (dm ? id !== 'finances' : isOpenTo(`/features/${id}`, dm)))
}

/** In the order in which lists with groups have them. Where the DM has two for the time that passes, their units tell them apart. */
const inGroups: Record<FeatureId, { unit?: string }> = {
  npcs: {},
  quests: {},
  factions: {},
  journal: {},
  economy: {},
  trading: {},
  shops: {},
  bank: {},
  finances: {},
  properties: {},
  financial: {},
  time: { unit: 'hours' },
  downtime: { unit: 'days' },
  review: {},
  reports: {},
  music: {},
  visibility: {},
}

interface FeatureGroup {
  section: string
  features: { id: FeatureId; unit?: string | undefined }[]
}

/** The same by their sections: what belongs together stands together. */
export function featureGroups(dm: boolean): FeatureGroup[] {
  const offered = new Set(offeredFeatures(dm))
  const ordered = (Object.keys(inGroups) as FeatureId[]).filter((id) => offered.has(id))
  const sections = groupBy(ordered, (id) => featureRegistry[id].section)
  return Array.from(sections, ([section, ids]) => ({
    section,
    features: ids.map((id) => ({ id, unit: dm ? inGroups[id].unit : undefined })),
  }))
}
