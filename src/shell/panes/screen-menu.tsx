/*
 * Draws the entries of a menu in which the user picks a screen for a pane. The caller hands in the
 * screens, which are sorted into two titled groups, and a pick goes back to it as the screen's
 * href. A separate last entry opens windows instead and needs nothing from the caller.
 */
import { DropdownMenu } from 'radix-ui'
import { NavigationEmblem } from '#ui/icons/navigation-emblem.tsx'
import { openWorkspaceWindows } from './workspace-windows.tsx'
import { paneIcons, type WorkspaceScreen } from './workspace-screens.ts'

interface ScreenMenuProps {
  screens: readonly WorkspaceScreen[]
  /** The keys of the screen that is shown, and of the one that was last. */
  current?: string
  lastUsed?: string | undefined
  dm: boolean
  /**
   * Gets the href with its query, whereas current and lastUsed are compared by key.
   */
  onPick: (href: string) => void
}

/** The screens that a pane can show, inside a menu. */
export function ScreenMenu({ screens, dm, ...rest }: ScreenMenuProps) {
  const groups = [
    ['main', 'Main screens'],
    ['tools', dm ? 'Campaign tools' : 'Your tools'],
  ] as const
  return groups.map(([group, title]) => {
    // Keeps the caller's order within the group. The title is drawn even if no screen is left
    // under it.
    const offered = screens.filter((screen) => screen.group === group)
    return (
      <DropdownMenu.Group key={group} aria-label={title}>
        <DropdownMenu.Label className="menu-label">{title}</DropdownMenu.Label>
        {offered.map((screen) => (
          <ScreenItem key={screen.key} screen={screen} {...rest} />
        ))}
      </DropdownMenu.Group>
    )
  })
}

function ScreenItem({
  screen: { key, href, title },
  current,
  lastUsed,
  onPick,
}: Omit<ScreenMenuProps, 'screens' | 'dm'> & { screen: WorkspaceScreen }) {
  // Undefined for a key that paneIcons doesn't list; an empty span then takes the emblem's place.
  const icon = paneIcons[key]
  // A screen that is both shown and last used is marked as shown only.
  const note = key === current ? 'shown here' : key === lastUsed && 'last used'
  return (
    <DropdownMenu.Item className="menu-item" data-current={key === current || undefined} onSelect={() => onPick(href)}>
      {icon ? <NavigationEmblem icon={icon} size={20} /> : <span className="menu-gap" />}
      <span>{title}</span>
      {note && <small className="menu-remark">{note}</small>}
    </DropdownMenu.Item>
  )
}

/** The last entry of every menu of screens. */
export function OpenInWindowItem() {
  return (
    <>
      <DropdownMenu.Separator className="menu-separator" />
      <DropdownMenu.Item className="menu-item" onSelect={openWorkspaceWindows}>
        <span className="menu-gap" />
        <span>Open in a separate window…</span>
        <small className="menu-remark">other monitor</small>
      </DropdownMenu.Item>
    </>
  )
}
