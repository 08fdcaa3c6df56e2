import { createFileRoute } from '@tanstack/react-router'
import { FeatureScreen } from '#shell/features/feature-screen.tsx'
import { PinToDeskButton } from '../../desk/pins/pin-to-desk-button.tsx'
import { featureContents } from '../feature-contents.ts'
import { featureSearch } from '../route-search.ts'

export const Route = createFileRoute('/features/$feature')({
  validateSearch: featureSearch,
  loader: async ({ params }) => (await import('../feature-contents.ts')).loadFeature(params.feature),
  staleTime: Infinity,
  component: () => <FeatureScreen contents={featureContents} Pin={PinToDeskButton} />,
})
