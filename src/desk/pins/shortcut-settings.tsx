/*
 * Shows the account's pins in a fold and opens their editor, by button or by `customize=1` in the
 * address. The hook's answer decides what is drawn: the account's pins, the older ones while
 * nothing was saved, or the offline ones after a fault. Saved pins that were read without a fault
 * are also handed to the device's store, together with the account they belong to.
 */
import { useLocation } from '@tanstack/react-router'
import { useEffect, useState } from 'react'
import { useChangeSearch } from '#shell/links/use-change-search.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { normalizeDeskPins } from './desk-pins.ts'
import { keepAccountPins, offlinePins, olderPins } from './device-pins.ts'
import { PinEditor } from './pin-editor.tsx'
import { PinLinks } from './pin-links.tsx'
import { useDeskPins } from './use-desk-pins.ts'

/** Where the Desk's pins are arranged. */
export function ShortcutSettings() {
  return (
    <FoldSection title="Saved shortcut settings" anchorId="saved-shortcuts" defaultOpen>
      <p className="small hint mb-4">
        Your saved shortcuts remain available here. The main Desk uses information panels and grouped tools.
      </p>
      <MyShortcuts campaignId={getActiveCampaignId()} />
    </FoldSection>
  )
}

/** Where the DM chooses the account's six pins. */
function MyShortcuts({ campaignId }: { campaignId: string }) {
  const { identity, items, revision, loaded, fault, save, reload } = useDeskPins()
  const isAsked = useLocation({ select: ({ search }) => (search as { customize?: string }).customize === '1' })
  // The initial value only counts on mounting. The next line covers an address that asks later,
  // and its `!isOpen` keeps the state change during render from repeating endlessly.
  const [isOpen, setOpen] = useState(isAsked)
  if (isAsked && !isOpen) setOpen(true)
  const changeSearch = useChangeSearch()
  useEffect(() => {
    // What stayed in the address would be asked for again with each reload.
    if (isAsked) changeSearch({ customize: undefined })
  })
  // Editing needs an answer without a fault and somebody signed in. Pins shown after a fault can
  // be followed but not customized.
  const isReady = loaded && !fault && identity !== undefined
  // Revision 0 also holds while loading and while signed out. The older pins are worked out then
  // too, but `isReady` keeps them from being drawn.
  const pins = fault ? offlinePins(campaignId) : revision === 0 ? olderPins(campaignId) : normalizeDeskPins(items, 'dm')
  // As text, the pins are compared by content in the effect below, so another array with the same
  // pins isn't kept again. At revision 0 this is false and nothing is kept.
  const copy = isReady && revision > 0 && JSON.stringify(pins)
  useEffect(() => {
    if (copy && identity) keepAccountPins(identity, copy)
  }, [copy, identity])

  return (
    <section aria-labelledby="my-shortcuts" className="grid gap-2">
      <div className="flex items-center justify-between gap-4">
        <h3 id="my-shortcuts" className="subheading">
          My shortcuts
        </h3>
        {(identity || (fault && pins)) && (
          <Button variant="secondary" disabled={!isReady} onClick={() => setOpen(true)}>
            Customize
          </Button>
        )}
      </div>
      <ErrorLine>{fault}</ErrorLine>
      {!loaded && <p role="status">Loading your account shortcuts…</p>}
      {loaded && !fault && !identity && <p>Sign in to save personal shortcuts. Use the campaign feature buttons.</p>}
      {(isReady || fault) && pins && (
        <>
          <PinLinks pins={pins} size={40} />
          <p className="small hint">Your destinations, one tap away.</p>
        </>
      )}
      {isReady && isOpen && pins && (
        <PinEditor pins={pins} onSave={save} onReload={reload} onClose={() => setOpen(false)} />
      )}
    </section>
  )
}
