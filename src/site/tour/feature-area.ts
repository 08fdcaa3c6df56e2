import type { ProductShotName } from '../product-shots.ts'

export interface MajorFeature {
  /** Unique within its area. */
  title: string
  summary: string
  details: readonly string[]
  /** The topic of the help guide that explains it. */
  help?: string
  /** A tool for the Dungeon Master. */
  dm?: boolean
}

export interface MinorFeature extends Pick<MajorFeature, 'title' | 'help' | 'dm'> {
  text: string
}

export interface FeatureArea {
  /** Its anchor, which links from elsewhere name. */
  id: string
  /** What its tab says. */
  chip: string
  title: string
  lead: string
  shots: readonly ProductShotName[]
  major: readonly MajorFeature[]
  minor: readonly MinorFeature[]
}
