import { createFileRoute } from '@tanstack/react-router'
import { UnbuiltScreen } from '../unbuilt-screen.tsx'

export const Route = createFileRoute('/updates')({ component: UnbuiltScreen })
