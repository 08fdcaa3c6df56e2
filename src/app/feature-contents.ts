import type { FeatureContents } from '#shell/features/feature-screen.tsx'

/** The features that have a screen by now. */
export const featureContents: FeatureContents = {}
