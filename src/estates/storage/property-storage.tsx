/*
 * Shows what lies in a property, by weight and in words, beside the form that moves goods. One
 * read of the ledger gives the lots, the load and the seat's whereabouts; like lots are then
 * joined, and the list, the drawing and the form share the outcome. They meet in `move`: the form
 * edits it, pressing a drawn lot sets it to a withdrawal, and the drawing previews it. The DM also
 * gets a location override and the material review.
 */
import { clsx } from 'clsx'
import { useRef, useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { PropertyOperationsState } from '#model/records/estates/property-operations.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { isOpenRecord } from '#model/rules/estates/list-room.ts'
import { isAtShip } from '#model/rules/fleet/ship-presence.ts'
import { isSeatAtProperty, storageLoad } from '#model/rules/estates/property-storage.ts'
import { joinLikeLots } from '#model/rules/items/like-lots.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import type { PropertyPart } from '../operations/property-part.ts'
import { LotArt } from './lot-art.tsx'
import { MaterialReviewForm } from './material-review-form.tsx'
import { type GoodsMove, MoveGoodsForm } from './move-goods-form.tsx'
import { heaviestFirst, WeighedStore } from './weighed-store.tsx'
import { WithdrawalRecords } from './withdrawal-records.tsx'
import './storage.css'

/** A phone shows so many lots before the form; the rest follow at a word. */
const mostAtOnce = 6

/** What lies in a property, and the way in and out. */
export function PropertyStorage({ holding, site, state }: PropertyPart) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const [move, setMove] = useState<GoodsMove>({ direction: 'deposit', quantity: 1, donate: false })
  const [override, setOverride] = useState(false)
  const [showsAll, setShowsAll] = useState(false)
  const slip = useRef<HTMLDivElement>(null)
  // The DM may deposit what anybody carries, a player only what lies in the seat's own purses.
  // Lots with quantity 0 are left out of the carried goods.
  const shown = useLedgerValue((table) => {
    const { holdings, purses } = table
    const isStored = ({ custody }: Holding) => custody?.kind === 'property' && custody.propertyId === holding.id
    return {
      stored: holdings.filter(isStored),
      carried: holdings.filter(
        (item) => isCarried(item) && item.quantity > 0 && (isDm || seat.purseIds.includes(item.purseId)),
      ),
      purses,
      own: pursesToChoose(table, seat),
      load: storageLoad(table, holding.id),
      isHere: isSeatAtProperty(table, holding, seat),
      /** Nobody can go there: a ship at sea is another matter. */
      isNowhere: !holding.locationId && isAtShip(table, holding) === undefined,
    }
  })
  // All hooks stand above this return, since React needs the same ones called in the same order at
  // each render.
  if (!shown) return null
  const { carried, purses, own, load, isHere, isNowhere } = shown
  // A request names its lot, and is fulfilled with that one.
  const asked = state.withdrawals.filter((request) => isOpenRecord('withdrawals', request))
  // Tells joinLikeLots which lots matter by their id: the one in the form and those named by an
  // open request. If such a lot went into a like one under another id, the form or the request
  // would no longer find it.
  const isChosen = (id: string) => id === move.lotId || asked.some(({ holdingId }) => holdingId === id)
  // The order goes by the weight of the whole lot: 10 pieces of 1 come before 2 pieces of 4, as 10
  // is more than 8. Unknown weights count as 0 and so come after heavier lots. WeighedStore needs
  // this order, because it sums up the tail of a long list as its lightest part.
  const stored = heaviestFirst(joinLikeLots(shown.stored, isChosen))
  // Reserved lots are still listed and drawn, but can't be picked for a withdrawal.
  const available =
    move.direction === 'deposit' ? joinLikeLots(carried, isChosen) : stored.filter(({ reservedFor }) => !reservedFor)
  // At first the first one is meant, and from then on that one: the next must not go in its place if somebody takes it.
  const [first] = available
  // Setting state while rendering makes React render again at once with the new value. The check
  // for undefined ends this after one round, and it leaves an empty string alone, so a choice that
  // was cleared after a move isn't filled again.
  if (move.lotId === undefined && first) setMove({ ...move, lotId: first.id })
  // This is undefined once the lot is gone or the choice is cleared, and the drawing then previews
  // nothing.
  const chosen = available.find(({ id }) => id === move.lotId)
  const takeOut = (lot: Holding) => {
    // The whole lot is proposed: pressing one of 12 sets the quantity to 12, which can be lowered
    // in the form.
    setMove({ ...move, direction: 'withdraw', lotId: lot.id, quantity: lot.quantity })
    // The form's container has tabIndex -1, so it can take the focus from here without becoming a
    // stop for the Tab key.
    slip.current?.focus()
  }
  // Six lots are listed without a button; a seventh brings data-short and the button, until it is
  // pressed. Lots can be pressed in the drawing only while the site is enabled. The override is
  // passed on together with isDm, so it has no effect for another role.
  return (
    <>
      <div className="work-records">
        <p>
          <strong>
            Weight {load.weight}
            {site.capacityWeight !== null && ` / ${site.capacityWeight}`}
          </strong>
          {site.capacityWeight === null && ' · unlimited capacity'}
          {load.unknown && ' · some weights need DM review'}.{' '}
          <span className="hint">
            Withdrawal assigns the retrieved lot to the selected character. Deposits retain ownership until withdrawal.
          </span>
        </p>
        <WeighedStore
          lots={stored}
          capacity={site.capacityWeight}
          move={chosen && { lot: chosen, quantity: move.quantity, isComing: move.direction === 'deposit' }}
          {...(site.enabled && { onPick: takeOut })}
        />
        {stored.length === 0 ? (
          <p className="hint">Storage is empty.</p>
        ) : (
          <ul className="stored-lots" data-short={stored.length > mostAtOnce && !showsAll ? '' : undefined}>
            {stored.map((lot) => (
              <StoredLot
                key={lot.id}
                lot={lot}
                owner={findById(purses, lot.purseId)?.name ?? 'Somebody else'}
                state={isDm ? state : undefined}
              />
            ))}
          </ul>
        )}
        {stored.length > mostAtOnce && !showsAll && (
          <TextButton className="stored-more" onClick={() => setShowsAll(true)}>
            Show all {countOf(stored.length, 'lot')}
          </TextButton>
        )}
        {site.withdrawalApproval && (
          <p className="small hint">
            Player withdrawals require DM approval. Approval leaves goods stored until the assigned recipient collects
            them at this location.
          </p>
        )}
        <WithdrawalRecords state={state} propertyId={holding.id} />
      </div>
      <div ref={slip} tabIndex={-1} className="work-beside storage-slip">
        <MoveGoodsForm
          holding={holding}
          site={site}
          withdrawals={state.withdrawals}
          available={available}
          purses={own}
          move={move}
          onChange={(changes) => setMove((last) => ({ ...last, ...changes }))}
          override={isDm && override}
        />
        {isDm && (
          <CheckboxRow
            label="Record a DM location override for this movement"
            checked={override}
            onChange={setOverride}
          />
        )}
        {isNowhere && (
          <p className="small hint">
            {isDm
              ? 'This property has no location, so nobody can be here. Set one under Deed & settings.'
              : 'This property has no location, so nobody can travel here. Ask the DM to set one.'}
          </p>
        )}
        {!isHere && !isNowhere && !isDm && <p className="small hint">Travel here to move goods.</p>}
        {!isHere && !isNowhere && isDm && (
          <p className="small hint">
            Set the party location through <TextLink href="/market#market-locations">market locations</TextLink> before
            moving goods.
          </p>
        )}
      </div>
    </>
  )
}

/** Somebody has it at hand, so it can be put away. */
function isCarried({ kind, service, custody, reservedFor, pool }: Holding): boolean {
  // A stored lot has custody, so it can't appear among the carried and the stored goods at once.
  return kind === 'item' && !service && !custody && !reservedFor && !pool
}

interface StoredLotProps {
  lot: Holding
  /**
   * PropertyStorage resolves the name and passes 'Somebody else' when the purse isn't found.
   */
  owner: string
  /** For the DM, who reviews what it is and weighs. */
  state: PropertyOperationsState | undefined
}

/**
 * The state decides whether the review form appears: PropertyStorage passes it for the DM and
 * undefined for others.
 */
function StoredLot({ lot, owner, state }: StoredLotProps) {
  const { name, quantity, reservedFor, weight } = lot
  return (
    <li className={clsx('list-line stored-lot', weight === undefined && 'is-unknown')}>
      <LotArt lot={lot} />
      <div>
        <strong className="work-name">
          {quantity} × {name}
        </strong>
        <p className="work-meta">
          Owned by {owner}
          {reservedFor && ' · reserved for a project'} · weight {weight ?? <strong>unknown</strong>} each
        </p>
      </div>
      {state && <MaterialReviewForm item={lot} state={state} />}
    </li>
  )
}
