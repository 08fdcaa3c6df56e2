import { createFileRoute } from '@tanstack/react-router'
import { DownloadsPage } from '#site/downloads/downloads-page.tsx'

export const Route = createFileRoute('/downloads')({ component: DownloadsPage })
