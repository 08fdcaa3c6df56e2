import { Check, ChevronLeft, ChevronRight } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import { clsx } from 'clsx'
import { type TouchEvent, useContext, useEffect, useRef, useState } from 'react'
import { PortalContainerContext } from '#ui/dialogs/portal-container.ts'
import type { ScreenPoint } from '../camera/camera.ts'
import { type ActionEntry, type ActionGroup, type ActionMenu, isIdle } from './action-menu.ts'
import './actions.css'

interface MapContextMenuProps {
  menu: ActionMenu
  /** Where it opens, in the window. */
  at: ScreenPoint
  /** On phones it rises from the lower edge. */
  sheet: boolean
  /** The entry whose submenu opens at once. */
  open?: string | undefined
  onClose: () => void
}

const firstItem = '[role^="menuitem"]:not([data-disabled])'

/** Everything that can be done at one spot, or with the chosen tokens. */
export function MapContextMenu({ menu, at, sheet, open, onClose }: MapContextMenuProps) {
  const container = useContext(PortalContainerContext)
  const [inside, setInside] = useState(open)
  const parent = sheet ? menu.groups.flatMap(({ entries }) => entries).find(({ id }) => id === inside) : undefined
  // The menu is gone first: what is done may open something of its own, or take the focus.
  const act = (entry: ActionEntry) => void setTimeout(() => entry.run?.())
  const list = { sheet, act, enter: setInside }
  const pullDown = usePullDown(onClose)
  const content = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // By itself, the menu chooses its first item only for whoever came by keyboard.
    const timer = setTimeout(() => content.current?.querySelector<HTMLElement>(firstItem)?.focus())
    return () => clearTimeout(timer)
  }, [inside])
  return (
    <DropdownMenu.Root open modal={false} onOpenChange={onClose}>
      <DropdownMenu.Trigger asChild>
        <span className="map-acts-anchor" style={{ left: at.x, top: at.y }} aria-hidden />
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal container={container}>
        <DropdownMenu.Content
          ref={content}
          className={clsx('map-acts', sheet && 'map-acts--sheet')}
          // Beside the point it can move up and down until all of it fits; below or above, it would be cut.
          side={sheet ? 'bottom' : 'right'}
          align="start"
          sideOffset={0}
          collisionPadding={8}
          aria-label={parent?.label ?? menu.title}
          onCloseAutoFocus={(event) => event.preventDefault()}
          // So does a phone's Back button.
          onEscapeKeyDown={(event) => {
            if (!parent) return
            event.preventDefault()
            setInside(undefined)
          }}
          // It opens under a mouse that may still move: letting go of its button there chooses nothing yet.
          onPointerUpCapture={(event) => event.preventDefault()}
          {...(sheet && pullDown)}
        >
          <header>
            <p className="subheading">{parent?.label ?? menu.title}</p>
            {!parent && <p className="small hint">{menu.subtitle}</p>}
          </header>
          {parent ? (
            <>
              <DropdownMenu.Item
                className="map-act"
                onSelect={(event) => {
                  event.preventDefault()
                  setInside(undefined)
                }}
              >
                <ChevronLeft className="ico" aria-hidden />
                Back
              </DropdownMenu.Item>
              <Groups groups={parent.submenu ?? []} {...list} />
            </>
          ) : (
            <Groups groups={sheet ? joined(menu.groups) : menu.groups} {...list} />
          )}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  )
}

/** So far a finger pulls a sheet down that it puts away. */
const pullReach = 60

/** A finger pulls the sheet down from its first line; farther below, it scrolls the list. */
function usePullDown(close: () => void) {
  const start = useRef(Infinity)
  return {
    onTouchStart({ currentTarget, touches }: TouchEvent) {
      start.current = currentTarget.scrollTop > 0 ? Infinity : (touches[0]?.clientY ?? Infinity)
    },
    onTouchEnd({ changedTouches }: TouchEvent) {
      if ((changedTouches[0]?.clientY ?? 0) - start.current > pullReach) close()
    },
  }
}

/** A sheet has room for fewer headings. */
function joined(groups: readonly ActionGroup[]): readonly ActionGroup[] {
  const at = groups.findIndex(({ label }, place) => label === 'Table' && groups[place + 1]?.label === 'Reveal')
  if (at < 0) return groups
  const entries = groups.slice(at, at + 2).flatMap((group) => group.entries)
  return groups.toSpliced(at, 2, { label: 'Table · Reveal', entries })
}

interface GroupsProps {
  groups: readonly ActionGroup[]
  sheet: boolean
  act: (entry: ActionEntry) => void
  enter: (id: string) => void
}

function Groups({ groups, ...list }: GroupsProps) {
  return groups
    .filter(({ entries }) => entries.length > 0)
    .map(({ label, entries }, place) => (
      <DropdownMenu.Group key={label ?? place} className="map-acts-group" aria-label={label}>
        {label && (
          <p className="caps hint" aria-hidden>
            {label}
          </p>
        )}
        {entries.map((entry) => (
          <Entry key={entry.id} entry={entry} {...list} />
        ))}
      </DropdownMenu.Group>
    ))
}

function Entry({ entry, sheet, act, enter }: Omit<GroupsProps, 'groups'> & { entry: ActionEntry }) {
  const { id, label, checked, submenu, danger, keys } = entry
  const look = { className: clsx('map-act', danger && 'map-act--danger'), disabled: isIdle(entry) }
  if (checked !== undefined)
    return (
      <DropdownMenu.CheckboxItem
        {...look}
        checked={checked}
        onSelect={(event) => {
          event.preventDefault()
          entry.run?.()
        }}
      >
        <DropdownMenu.ItemIndicator>
          <Check className="ico" aria-hidden />
        </DropdownMenu.ItemIndicator>
        <span className="col-start-2">{label}</span>
      </DropdownMenu.CheckboxItem>
    )
  if (!submenu)
    return (
      <DropdownMenu.Item {...look} aria-keyshortcuts={keys} onSelect={() => act(entry)}>
        <EntryWords entry={entry} />
      </DropdownMenu.Item>
    )
  if (sheet)
    return (
      <DropdownMenu.Item
        {...look}
        aria-haspopup="menu"
        onSelect={(event) => {
          event.preventDefault()
          enter(id)
        }}
      >
        <EntryWords entry={entry} />
      </DropdownMenu.Item>
    )
  return (
    <DropdownMenu.Sub>
      <DropdownMenu.SubTrigger {...look}>
        <EntryWords entry={entry} />
      </DropdownMenu.SubTrigger>
      <DropdownMenu.SubContent className="map-acts" sideOffset={6} alignOffset={-8} collisionPadding={8}>
        <Groups groups={submenu} sheet={sheet} act={act} enter={enter} />
      </DropdownMenu.SubContent>
    </DropdownMenu.Sub>
  )
}

function EntryWords({ entry: { icon: Icon, label, hint, shortcut, submenu } }: { entry: ActionEntry }) {
  return (
    <>
      <Icon className="ico" aria-hidden />
      <span className="col-start-2">{label}</span>
      {hint && <small>{hint}</small>}
      {shortcut && <kbd aria-hidden data-keys={shortcut} />}
      {submenu && <ChevronRight className="ico" aria-hidden />}
    </>
  )
}
