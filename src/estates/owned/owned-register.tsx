/*
 * Lists the owned properties as buttons, each with a picture, a name and a line of news. Which one
 * is chosen belongs to the caller, through `chosenId` and `onChoose`; the register itself keeps
 * just whether it is unfolded. The news for all visible rows comes from one reading of the ledger
 * and is matched to them by position.
 */
import { useId, useState } from 'react'
import { clsx } from 'clsx'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { FoldButton } from '#ui/controls/fold-button.tsx'
import { PropertyEmblem } from '#ui/icons/property-emblem.tsx'
import { PropertyPicture } from '../register/property-image.tsx'
import { propertyNews } from './property-news.ts'

interface OwnedRegisterProps {
  properties: readonly Holding[]
  chosenId: string
  onChoose: (propertyId: string) => void
}

/** More of them close to the chosen one. */
const mostAtOnce = 12

/** All that is owned, with what needs somebody there. On a phone it gives way to what was chosen from it. */
export function OwnedRegister({ properties, chosenId, onChoose }: OwnedRegisterProps) {
  const seat = useSeat()
  const [isOpen, setOpen] = useState(false)
  const listId = useId()
  // Twelve properties still show in full; with thirteen the register starts folded.
  const isLong = properties.length > mostAtOnce
  // Folded, a long register keeps the chosen row alone. If `chosenId` matches nothing, no row is
  // left until it is unfolded.
  const shown = isLong && !isOpen ? properties.filter(({ id }) => id === chosenId) : properties
  // Must give one entry for each of `shown`, in the same order, since the rows below pick theirs
  // by index. Names are compared with all properties, not just the visible ones, so a share keeps
  // its owner's name while the list is folded.
  const rows = useLedgerValue((table) => {
    const { vessels } = readFleet(table.journal.fleet)
    return shown.map((holding) => ({
      ...propertyNews(table, holding, seat),
      isShip: vessels.some(({ propertyId }) => propertyId === holding.id),
      // Shares of one mine are told apart by who holds them.
      owner: properties.some(({ id, name }) => id !== holding.id && name === holding.name)
        ? findById(table.purses, holding.purseId)?.name
        : undefined,
    }))
  })
  return (
    <div className={clsx('owned-register', isLong && 'is-long', isOpen && 'is-open')}>
      <FoldButton className="link owned-all" isOpen={isOpen} aria-controls={listId} onFold={setOpen}>
        All {countOf(properties.length, 'owned property', 'owned properties')}{' '}
      </FoldButton>
      <ul id={listId}>
        {shown.map(({ id, name, property, image }, index) => {
          // While the ledger has no value for a row its news stays blank, but it can be chosen
          // already.
          const { owner, place, text, tone, isShip } = rows?.[index] ?? { place: '', text: '' }
          // The first image of the particulars comes before the single picture; without either,
          // the emblem is drawn.
          const picture = property?.images?.[0] ?? image
          return (
            <li key={id}>
              <button
                type="button"
                className={clsx('owned-row', id === chosenId && 'is-chosen')}
                aria-current={id === chosenId || undefined}
                onClick={() => {
                  // Folds a long register back to the chosen row; a short one goes on showing all
                  // its rows.
                  setOpen(false)
                  onChoose(id)
                }}
              >
                <span className="owned-picture">
                  {picture ? (
                    <PropertyPicture src={picture} alt="" />
                  ) : (
                    <PropertyEmblem name={name} type={property?.type} isShip={isShip} size={30} plain />
                  )}
                </span>
                <span className="owned-name one-line">{name}</span>{' '}
                <span className="owned-news one-line">
                  {owner && `${owner} · `}
                  {place}
                  {text && ' · '}
                  <span className={tone}>{text}</span>
                </span>
              </button>
            </li>
          )
        })}
      </ul>
    </div>
  )
}
