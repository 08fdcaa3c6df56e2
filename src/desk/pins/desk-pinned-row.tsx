/*
 * Shows the device's kept pins until the account answers without a fault, then the account's own,
 * and renews the kept copy.
 */
import { useEffect, useState } from 'react'
import { TextLink } from '#shell/links/text-link.tsx'
import { normalizeDeskPins } from './desk-pins.ts'
import { keepAccountPins, keptAccountPins } from './device-pins.ts'
import { PinLinks } from './pin-links.tsx'
import { useDeskPins } from './use-desk-pins.ts'

/** The pins of a DM who has chosen some. Those from last time hold their place until the account has answered. */
export function DeskPinnedRow() {
  const { identity, items, revision, loaded, fault } = useDeskPins()
  // Read once, so a copy saved below doesn't alter this row while it is open.
  const [kept] = useState(keptAccountPins)
  const isSure = loaded && !fault
  const isChosen = isSure && identity !== undefined && revision > 0
  // As text the pins compare by content, so an equal list in a new array isn't written again.
  const copy = isChosen && JSON.stringify(normalizeDeskPins(items, 'dm'))
  useEffect(() => {
    if (copy && identity) keepAccountPins(identity, copy)
  }, [copy, identity])
  // An account at revision 0 gets no row, even if pins were kept.
  const pins = isSure ? (isChosen ? items : []) : kept
  if (pins.length === 0) return null
  return (
    <section className="pins" aria-labelledby="pinned">
      <h2 className="caps" id="pinned">
        Pinned
      </h2>
      <TextLink href="/?view=home&customize=1#saved-shortcuts">Edit</TextLink>
      <PinLinks pins={pins} size={22} />
    </section>
  )
}
