import { createFileRoute } from '@tanstack/react-router'
import { PlayerDisplayPage } from '#tabletop/display/player-display-page.tsx'

export const Route = createFileRoute('/player-display')({ component: PlayerDisplayPage })
