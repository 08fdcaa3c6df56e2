import { createFileRoute } from '@tanstack/react-router'
import { ResourcesPage } from '#site/resources/resources-page.tsx'

export const Route = createFileRoute('/resources')({ component: ResourcesPage })
