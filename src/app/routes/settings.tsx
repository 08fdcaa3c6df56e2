import { createFileRoute, redirect } from '@tanstack/react-router'
import { SettingsScreen } from '#desk/settings/settings-screen.tsx'

export const Route = createFileRoute('/settings')({
  beforeLoad({ location }) {
    // Old links lead to where the economy's rules stood.
    if (location.hash === 'economy')
      throw redirect({
        to: '/features/$feature',
        params: { feature: 'financial' },
        search: { from: '/settings' },
        hash: 'economy',
        replace: true,
      })
  },
  component: SettingsScreen,
})
