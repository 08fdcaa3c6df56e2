/*
 * Holds the parts of the order form in which the payer picks guests, animals, an item or a room.
 * They keep no draft of their own: each reads the order's draft and reports a choice through
 * change, passing just the field concerned. What can't be picked stays in the list, disabled and
 * with its reason, except for room tiers that aren't offered, which are left out.
 */
import { useId } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { cutText } from '#model/base/text.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { toldHolding } from '#model/rules/items/told-holding.ts'
import { identifiableItems, stableAnimals } from '#model/rules/services/carried-items.ts'
import { partyMembersAtShop } from '#model/rules/services/presence.ts'
import { providerSettlement } from '#model/rules/services/provider-settlement.ts'
import { serviceBeneficiaryBounds } from '#model/rules/services/service-offers.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { Person } from '#ui/icons/person.tsx'
import type { OrderFormProps } from './order-form.tsx'
import { unitsSuffix } from './order-lines.ts'

/**
 * Other kinds of provider use "Who stays".
 */
const whom: Readonly<Record<string, string>> = { temple: 'Cast on', trainer: 'Pupil' }

/** Whom the service is for. */
export function Guests({ order, table, payer }: OrderFormProps) {
  // The ids in staying are compared with purse ids here and with holding ids in Animals.
  const { provider, offer, draft, staying, change } = order
  const chosen = draft.beneficiaryIds
  // With room for one person the tiles act like radio buttons: a press replaces the choice, and
  // pressing the chosen person again leaves it as it was.
  const isOne = serviceBeneficiaryBounds(provider.kind, offer).max === 1
  const choose = (id: string) => {
    if (isOne) return change({ beneficiaryIds: [id] })
    // A press toggles: with ana and ben chosen, pressing ana leaves ben, and pressing somebody new
    // adds them at the end. A new array is made each time, so the draft's own list isn't changed
    // in place.
    return change({ beneficiaryIds: chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id] })
  }
  // Members who are elsewhere get a disabled tile that names the provider's settlement, so the
  // player sees why they can't be picked.
  return (
    <fieldset>
      <legend className="caps">{whom[provider.kind] ?? 'Who stays'}</legend>
      <div className="counter-lots">
        {partyMembersAtShop(table, provider).map(({ purseId, name, here }) => (
          <PersonTile
            key={purseId}
            name={name}
            portrait={findById(table.purses, purseId)?.portrait}
            detail={
              !here
                ? `not at ${providerSettlement(table, provider).name}`
                : `${purseId === payer.id ? 'you' : 'here'}${staying.has(purseId) ? ' · has a room tonight' : ''}`
            }
            isPicked={chosen.includes(purseId)}
            isDisabled={!here}
            onPress={() => choose(purseId)}
          />
        ))}
      </div>
      <p className="small hint">
        Only party characters at this place. Paying for someone gives you no control over their sheet or purse, and
        their player doesn't need to confirm.
      </p>
    </fieldset>
  )
}

/**
 * The tile knows nothing of orders or purses; the caller supplies the wording, the picked state
 * and what a press does.
 */
interface PersonTileProps {
  name: string
  portrait: string | undefined
  detail: string
  isPicked: boolean
  isDisabled?: boolean
  /**
   * When this is left out the tile is still a button, but a press has no effect.
   */
  onPress?: () => void
}

/** Somebody on the counter: whom you pick turns to paper. */
export function PersonTile({ name, portrait, detail, isPicked, isDisabled = false, onPress }: PersonTileProps) {
  return (
    <button
      type="button"
      className="counter-lot"
      aria-pressed={isPicked}
      disabled={isDisabled}
      data-tone={isPicked ? 'paper' : undefined}
      onClick={onPress}
    >
      <Person name={name} portrait={portrait} />
      <span>
        <span className="counter-lot-name">{name}</span> <span className="counter-lot-detail">{detail}</span>
      </span>
    </button>
  )
}

/** Who stands in the stalls. */
export function Animals({ order, table, payer }: OrderFormProps) {
  const { offer, draft, staying, change } = order
  const { animalIds, feed } = draft
  // The list depends on the payer, so another payer can bring other animals.
  const animals = stableAnimals(table, payer.id)
  // An offer without a feed price counts as zero, which hides the feed checkbox further down.
  const feedCopper = offer.feedCopper ?? 0
  return (
    <fieldset>
      <legend className="caps">Animals</legend>
      <TickRows
        rows={animals.map(({ holding: { id, name, quantity, purseId }, blocked }) => {
          // Looked up because the animal may belong to the party's purse and not to a character;
          // the hint then says "Party fund" in place of a name. A reason in blocked takes the
          // place of this hint and disables the row.
          const owner = findById(table.purses, purseId)
          const whose = owner?.kind === 'party' ? 'Party fund' : `${owner?.name}'s`
          return {
            id,
            name: name + unitsSuffix(quantity),
            hint: blocked || `${whose}${staying.has(id) ? ' · has a stall tonight' : ''}`,
            disabled: blocked !== '',
          }
        })}
        ticked={animalIds}
        onTick={(ticked) => change({ animalIds: ticked })}
      />
      {animals.length === 0 && <p>{payer.name} has no animals here. Buy one on the shelf or ask whoever owns it.</p>}
      {feedCopper > 0 && (
        <CheckboxRow
          label="Feed included"
          hint={`${formatCopper(feedCopper)} an animal a day`}
          checked={feed}
          onChange={(isFed) => change({ feed: isFed })}
        />
      )}
      <p className="small hint">
        Animals the payer owns or the party fund holds, found the same way the journey planner finds mounts. They stay
        in the inventory; nothing is stored or locked.
      </p>
    </fieldset>
  )
}

/**
 * Counted in characters of the notes, before the ellipsis is added.
 */
const longestNotes = 120

/** What is looked at. */
export function HeldItem({ order, table, payer }: OrderFormProps) {
  const { draft, change } = order
  // The rows share this name, which makes them one radio group; useId keeps it apart from other
  // groups on the page.
  const name = useId()
  return (
    <fieldset>
      <legend className="caps">Which item</legend>
      {identifiableItems(table, payer.id).map(({ holding, blocked }) => {
        // Label and hint are read from what toldHolding returns and not from the raw holding.
        // Further details shown here should come from item too, so that they agree with the name
        // beside them.
        const item = toldHolding(holding)
        return (
          <RadioRow
            key={item.id}
            name={name}
            label={item.name}
            hint={blocked || carriedNote(item, payer.name)}
            checked={draft.itemHoldingId === item.id}
            disabled={blocked !== ''}
            onChoose={() => change({ itemHoldingId: item.id })}
          />
        )
      })}
      <p className="small hint">
        Items owned and carried by the paying character; worn items are fine. Stored, travelling and reserved items are
        not. The item stays with you.
      </p>
    </fieldset>
  )
}

function carriedNote({ equipped, notes }: Holding, payer: string): string {
  // Notes of exactly 120 characters stay whole; longer ones are cut to that length and end in an
  // ellipsis.
  const words = notes.length > longestNotes ? `${cutText(notes, longestNotes)}…` : notes
  // A worn ring with the note "Cold to the touch" gives: Carried by Ana, worn. “Cold to the
  // touch”. With empty notes the sentence ends at the full stop, without a pair of empty quotes.
  return `Carried by ${payer}${equipped ? ', worn' : ''}.${words && ` “${words}”`}`
}

export function Rooms({ order: { offer, draft, change } }: OrderFormProps) {
  // An offer without tiers gives an empty list, and the control then has no options. The price in
  // each label is for one night, before guests and nights are counted.
  const tiers = (offer.tiers ?? []).filter(({ offered }) => offered)
  return (
    <fieldset className="order-rooms">
      <legend className="caps">Room</legend>
      <SegmentedControl
        label="Room"
        value={draft.tierKey ?? ''}
        onChange={(tierKey) => change({ tierKey })}
        options={tiers.map(({ key, name, nightCopper }) => ({
          value: key,
          label: (
            <>
              {name} <small>{formatCopper(nightCopper)}/night</small>
            </>
          ),
        }))}
      />
      <p className="small hint">Per guest per night. Meals use the same tier.</p>
    </fieldset>
  )
}
