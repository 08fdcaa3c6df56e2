import { type ReactNode, useEffect, useRef, useSyncExternalStore } from 'react'
import type { Store } from '#platform/store.ts'
import { toastWithActions } from '#platform/toasts.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import type { SceneChange } from './scene-changes.ts'
import type { ToolDesk } from './scene-tool.ts'

interface SceneListProps<Item> {
  title: string
  items: readonly Item[]
  /** Shows on the map which one a row is about, and brings the row of what is tapped there into sight. */
  pointed: Store<string>
  /** Stands unfolded under its tool. */
  isOpen?: boolean | undefined
  children: (item: Item) => ReactNode
}

/** What lies on a map, a row for each. */
export function SceneList<Item extends { id: string }>(props: SceneListProps<Item>) {
  const { title, items, pointed, isOpen, children } = props
  return (
    <FoldSection title={`${title} (${items.length})`} defaultOpen={isOpen}>
      <ul className="map-scene-list">
        {items.map((item) => (
          <SceneRow key={item.id} id={item.id} pointed={pointed}>
            {children(item)}
          </SceneRow>
        ))}
      </ul>
    </FoldSection>
  )
}

function SceneRow({ id, pointed, children }: { id: string; pointed: Store<string>; children: ReactNode }) {
  const row = useRef<HTMLLIElement>(null)
  const isPointed = useSyncExternalStore(pointed.subscribe, () => pointed.read() === id)
  useEffect(() => {
    if (isPointed && row.current?.matches(':hover, :focus-within') === false)
      row.current.scrollIntoView({ block: 'center' })
  }, [isPointed])
  const point = () => pointed.write(id)
  const leave = () => pointed.write('')
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- its buttons have the focus
    <li
      ref={row}
      data-pointed={isPointed || undefined}
      onPointerEnter={point}
      onPointerLeave={leave}
      onFocus={point}
      onBlur={leave}
    >
      {children}
    </li>
  )
}

interface RemoveButtonProps {
  desk: ToolDesk
  what: 'Segment' | 'Light' | 'Area'
  away: SceneChange
  back: SceneChange
}

/** The rows look alike and move up under the finger: what goes can come back. */
export function RemoveButton({ desk, what, away, back }: RemoveButtonProps) {
  const remove = () => {
    if (desk.change(away)) toastWithActions(`${what} removed`, { undo: () => void desk.change(back) })
  }
  return (
    <Button variant="remove" disabled={desk.isLocked} onClick={remove}>
      Remove {what.toLowerCase()}
    </Button>
  )
}
