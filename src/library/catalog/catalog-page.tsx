/*
 * Shows one section of the catalog at a time, chosen by the address or by the segmented control.
 * The seat's role decides which sections are offered and which component fills them, since both
 * are looked up under the role's own name. A DM always gets in, while a player needs reference
 * access and otherwise reads why it is closed. A choice made by hand first passes the guard for
 * unsaved drafts.
 */
import { useLocation } from '@tanstack/react-router'
import { type ComponentType, useState } from 'react'
import { useReferenceAccess } from '#ledger/use-reference-access.ts'
import { useLedgerState, useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { useChanged } from '#platform/use-changed.ts'
import { confirmPaneClose } from '#shell/drafts/context-guard.ts'
import { AppShell } from '#shell/frame/app-shell.tsx'
import { FeatureHeader } from '#shell/frame/feature-header.tsx'
import { Open5eBrowser } from '#shell/open-rules/open5e-browser.tsx'
import { usePaneSide } from '#shell/panes/pane-side.ts'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { BookNamesPane } from './book-names-pane.tsx'
import { CatalogGoodsPane } from './catalog-goods-pane.tsx'
import { NameGenerator } from './name-generator.tsx'
import { SavedNamesPane } from './saved-names-pane.tsx'
import './catalog.css'

interface Section {
  /** As an address names it. */
  value: string
  label: string
  /**
   * The keys dm and player must match the role values, because section[role] serves both as the
   * filter and as the component to draw.
   */
  dm: ComponentType
  /** Players don't see a section without it. */
  player?: ComponentType
}

/** In their order on the page; the first one is shown where the address names none. */
const sections: readonly Section[] = [
  { value: 'goods', label: 'Items', dm: CatalogGoodsPane },
  { value: 'open5e', label: 'Open5e', dm: Open5eBrowser, player: Open5eBrowser },
  { value: 'names', label: 'Names', dm: SavedNamesPane, player: NameGenerator },
  { value: 'book', label: 'Book', dm: BookNamesPane },
]

/** The DM's own goods and names, and what players may look up. */
export function CatalogPage() {
  const { role } = useSeat()
  const { joined } = useRoomLink()
  const { access } = useReferenceAccess()
  const { fault } = useLedgerState()
  const { allowed, reason } = role === 'dm' ? { allowed: true } : access()
  const offered = sections.filter((section) => section[role])
  const wanted = useLocation({ select: ({ search }) => (search as { pane?: string }).pane })
  const [chosen, setChosen] = useState<string>()
  // Sets state during render, which is sound only because it happens just when the address
  // changes; on every render it would undo a choice made by hand. Unknown pane names are passed
  // over.
  if (useChanged(wanted, null) && sections.some(({ value }) => value === wanted)) setChosen(wanted)
  // A section that exists but isn't offered falls back here: a player who opens ?pane=goods gets
  // Open5e, the first one a player has.
  const shown = offered.find(({ value }) => value === chosen) ?? offered[0]
  const Pane = shown?.[role]

  const side = usePaneSide()
  const choose = async (value: string) => {
    // Pressing the current section asks nothing. Otherwise the pane is about to be unmounted, so a
    // refusal has to leave the choice as it was.
    if (value !== shown?.value && (await confirmPaneClose(side))) setChosen(value)
  }
  return (
    <AppShell>
      <FeatureHeader
        title="Catalog"
        subtitle={
          role === 'dm' ? (
            <>
              Your item collection, open rules, and names for your world.
              {joined && ' They stay on this device: the room has what you put into shops.'}
            </>
          ) : (
            'Searchable, read-only references for your adventure.'
          )
        }
      >
        {allowed && offered.length > 1 && (
          <SegmentedControl
            label="Catalog section"
            value={shown?.value ?? ''}
            options={offered}
            onChange={(value) => void choose(value)}
          />
        )}
      </FeatureHeader>
      <div className="content">{allowed ? Pane && <Pane /> : <p role="status">{fault ?? reason}</p>}</div>
    </AppShell>
  )
}
