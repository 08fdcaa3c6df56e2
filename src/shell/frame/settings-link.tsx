/*
 * A square icon link to the settings page, named by its label as it has no text.
 */
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { AppLink } from '../links/app-link.tsx'

export function SettingsLink() {
  return (
    <AppLink href="/settings" className="btn btn--bare btn--square" aria-label="Settings">
      <NavigationEmblem icon="Settings" size={23} />
    </AppLink>
  )
}
