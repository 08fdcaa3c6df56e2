import type { ReactNode } from 'react'
import type { Store } from '#platform/store.ts'
import { FoldSection } from '#ui/controls/fold-section.tsx'

interface SceneListProps<Item> {
  title: string
  items: readonly Item[]
  /** Shows on the map which one a row is about. */
  pointed: Store<string>
  /** Stands unfolded under its tool. */
  isOpen?: boolean | undefined
  children: (item: Item) => ReactNode
}

/** What lies on a map, a row for each. */
export function SceneList<Item extends { id: string }>(props: SceneListProps<Item>) {
  const { title, items, pointed, isOpen, children } = props
  const leave = () => pointed.write('')
  return (
    <FoldSection title={`${title} (${items.length})`} defaultOpen={isOpen}>
      <ul className="map-scene-list">
        {items.map((item) => {
          const point = () => pointed.write(item.id)
          return (
            // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- its buttons have the focus
            <li key={item.id} onPointerEnter={point} onPointerLeave={leave} onFocus={point} onBlur={leave}>
              {children(item)}
            </li>
          )
        })}
      </ul>
    </FoldSection>
  )
}
