/*
 * Renders a list of actions as a dropdown menu, where entries with an address become links and the
 * others ordinary menu items.
 */
import { DropdownMenu } from 'radix-ui'
import { ActionMenu, type MenuAction, MenuItem } from '#ui/menus/action-menu.tsx'
import { AppLink } from '../links/app-link.tsx'

interface MenuLink {
  label: string
  href: string
  /**
   * Its presence disables the link; the text itself is not shown here.
   */
  disabledReason?: string | undefined
}

/**
 * The two kinds are told apart by whether an href key exists. Labels serve as keys, so they must
 * be unique within a menu.
 */
export type OverflowAction = MenuAction | MenuLink

/** The actions of a screen that don't stay in sight. */
export function OverflowMenu({ label, items }: { label: string; items: readonly OverflowAction[] }) {
  return (
    <ActionMenu label={label}>
      {items.map((item) =>
        'href' in item ? (
          <DropdownMenu.Item key={item.label} asChild disabled={item.disabledReason !== undefined}>
            <AppLink href={item.href} className="menu-item">
              {item.label}
            </AppLink>
          </DropdownMenu.Item>
        ) : (
          <MenuItem key={item.label} {...item} />
        ),
      )}
    </ActionMenu>
  )
}
