import { createFileRoute } from '@tanstack/react-router'
import { SharePage } from '#share/share-page.tsx'

export const Route = createFileRoute('/share')({ component: SharePage })
