import { createFileRoute } from '@tanstack/react-router'
import { ChangelogPage } from '#site/releases/changelog-page.tsx'

export const Route = createFileRoute('/updates')({ component: ChangelogPage })
