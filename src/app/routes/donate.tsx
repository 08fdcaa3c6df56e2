import { createFileRoute } from '@tanstack/react-router'
import { DonatePage } from '#site/donate/donate-page.tsx'

export const Route = createFileRoute('/donate')({ component: DonatePage })
