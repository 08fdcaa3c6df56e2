import { createFileRoute } from '@tanstack/react-router'
import { HelpPage } from '#site/help/help-page.tsx'

export const Route = createFileRoute('/help')({ component: HelpPage })
