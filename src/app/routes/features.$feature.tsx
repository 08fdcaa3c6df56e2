import { createFileRoute } from '@tanstack/react-router'
import { FeatureScreen } from '#shell/features/feature-screen.tsx'
import { PinToDeskButton } from '#desk/pins/pin-to-desk-button.tsx'
import { featureContents, loadFeature } from '../feature-contents.ts'
import { featureSearch } from '../route-search.ts'

export const Route = createFileRoute('/features/$feature')({
  validateSearch: featureSearch,
  // In one piece with the page: a piece of its own would break up those that the first screen shares with it.
  codeSplitGroupings: [['loader', 'component']],
  loader: ({ params }) => loadFeature(params.feature),
  staleTime: Infinity,
  component: () => <FeatureScreen contents={featureContents} Pin={PinToDeskButton} />,
})
