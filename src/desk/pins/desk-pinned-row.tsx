import { AppLink } from '#shell/links/app-link.tsx'
import { PinLinks } from './pin-links.tsx'
import { useDeskPins } from './use-desk-pins.ts'

/** The pins of a DM who has chosen some. */
export function DeskPinnedRow() {
  const { identity, items, revision } = useDeskPins()
  if (!identity || revision === 0) return null
  return (
    <section className="pins" aria-labelledby="pinned">
      <h2 className="caps" id="pinned">
        Pinned
      </h2>
      <AppLink href="/?view=home&customize=1#saved-shortcuts" className="link">
        Edit
      </AppLink>
      <PinLinks pins={items} size={22} />
    </section>
  )
}
