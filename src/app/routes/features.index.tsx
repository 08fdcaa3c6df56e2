import { createFileRoute } from '@tanstack/react-router'
import { FeatureTour } from '#site/tour/feature-tour.tsx'

export const Route = createFileRoute('/features/')({ component: FeatureTour })
