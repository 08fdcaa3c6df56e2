/*
 * Finds features by typed words and audience. At load time every area's cards are flattened into
 * one index, from which both the totals and the searches are taken. Each entry keeps its area, so
 * a caller can open the right tab from a result.
 */
import { bestFirst, matcher } from '#model/base/search.ts'
import type { FeatureArea, MinorFeature } from './feature-area.ts'
import { featureTourAreas } from './feature-areas.ts'

export const audienceOptions = [
  { value: 'all', label: 'Everything' },
  { value: 'players', label: 'For players' },
  { value: 'dm', label: 'DM tools' },
] as const

export type Audience = (typeof audienceOptions)[number]['value']

/**
 * “All” lets everything pass; otherwise the flag must equal the choice. For “players” and an
 * unmarked card, false === false shows it; for “dm” and the same card, true === false hides it.
 */
export function matchesAudience(audience: Audience, dm = false): boolean {
  return audience === 'all' || (audience === 'dm') === dm
}

export interface FeatureSearchEntry extends Pick<MinorFeature, 'title' | 'text' | 'dm'> {
  area: FeatureArea
  isMajor: boolean
}

const featureSearchIndex = featureTourAreas.flatMap((area): FeatureSearchEntry[] => [
  ...area.major.map(({ title, summary, details, dm }) => ({
    area,
    title,
    text: [summary, ...details].join(' '),
    isMajor: true,
    dm: dm === true,
  })),
  ...area.minor.map(({ title, text, dm }) => ({ area, title, text, isMajor: false, dm: dm === true })),
])

/**
 * With the present lists this is 65, which leaves 139 - 65 = 74 minor entries.
 */
const majorTotal = featureSearchIndex.filter(({ isMajor }) => isMajor).length
export const featureTotals = { major: majorTotal, minor: featureSearchIndex.length - majorTotal }

const mostResults = 12

/** Undefined while too little is typed to look for. */
export function searchFeatures(typed: string, audience: Audience): readonly FeatureSearchEntry[] | undefined {
  // Spaces around the words don't count: “ f ” has one letter and gives undefined, which differs
  // from an empty list, where nothing matched.
  if (typed.trim().length < 2) return undefined
  const match = matcher(typed)
  // A score of 0 keeps an entry out of the results, so the wrong audience is dropped like a word
  // that isn't found. The cut to twelve comes last, after the ranking.
  return bestFirst(featureSearchIndex, ({ title, text, area, dm }) =>
    matchesAudience(audience, dm) ? match(title, text, area.title) : 0,
  ).slice(0, mostResults)
}
