import { createFileRoute } from '@tanstack/react-router'
import { SettingsScreen } from '../../desk/settings/settings-screen.tsx'

export const Route = createFileRoute('/settings')({ component: SettingsScreen })
