/*
 * Gathers a giver, a recipient, coins and an optional holding, and sends them as one give command.
 * State holds only what was chosen or typed; the giver, recipient, offered goods and any debt
 * between the two are worked out again from the current table on each render. The giver comes
 * first, because the other lists depend on it. A successful gift clears the coins and the holding
 * but leaves both people chosen, while a failed one leaves the form as it was.
 */
import { useMemo, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useIsPlayerCopy } from '#ledger/use-is-player-copy.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useRoomLink, useSeat, useTable } from '#ledger/use-ledger.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readMoney } from '#model/base/money/read-money.ts'
import { joinLikeLots } from '#model/rules/items/like-lots.ts'
import { lotNames } from '#model/rules/items/lot-names.ts'
import { useAction } from '#shell/use-action.ts'
import { Button } from '#ui/controls/button.tsx'
import { chosenOrOnly } from '#ui/controls/chosen-or-only.ts'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { MoneyField } from '#ui/money/money-input.tsx'
import { giversAway, useGiveRecipients } from '../give-recipients.ts'
import type { PartyActionProps } from './party-actions.ts'

/** Moves coins, goods or both from one purse to another. */
export function GiveHoldingForm({ purses, purseId, holdingId }: PartyActionProps) {
  const isDm = useSeat().role === 'dm'
  const table = useTable()
  const { give } = useLedgerActions()
  const isCopy = useIsPlayerCopy()
  const { joined } = useRoomLink()
  const preset = table?.holdings.find((holding) => holding.id === holdingId)
  // A preset holding's owner goes before purseId. These are starting values only: a table or props
  // that change later don't move the choice.
  const [chosenFrom, setFrom] = useState(preset?.purseId ?? purseId)
  const [chosenTo, setTo] = useState('')
  const [coins, setCoins] = useState('')
  const [chosenItem, setItem] = useState(holdingId ?? '')
  const [quantity, setQuantity] = useState(preset?.quantity ?? 1)
  const { isBusy, whileBusy } = useAction()

  // Purses away from the party are added for the dungeon master alone; other seats get an empty
  // list.
  const away = useMemo(() => (table && isDm ? giversAway(table) : []), [table, isDm])
  const givers = [...purses, ...away]
  // Looked up in the current list on each render, so the name and id used below come from the
  // present table and not from the moment of choosing.
  const from = chosenOrOnly(givers, chosenFrom)
  const { recipients, rosterError } = useGiveRecipients(from?.id)
  const to = chosenOrOnly(recipients, chosenTo)
  // Goods in custody, reserved for somebody or belonging to a pool can't be given from here, so
  // they are not offered.
  const movable = (table?.holdings ?? []).filter(
    (holding) => holding.purseId === from?.id && !holding.custody && !holding.reservedFor && !holding.pool,
  )
  // The lookup below goes by id, so the joining is told which id is chosen: a joined lot has to
  // keep it to be found again.
  const offered = joinLikeLots(movable, (id) => id === chosenItem)
  const nameOf = lotNames(offered)
  const item = offered.find((holding) => holding.id === chosenItem)
  // Everything that makes up a gift, as one text for the command id. Ana giving Ben 1 with no
  // holding is "ana|ben|1||1". Coins are trimmed, so a stray space doesn't make it another gift.
  const inputs = [from?.id, to?.id, coins.trim(), chosenItem, quantity].join('|')
  const { commandId, renew } = useCommandId(inputs)
  // Blank means 0, so a holding can go alone; text that can't be read gives undefined, which stops
  // the submit.
  const copper = coins.trim() === '' ? 0 : readMoney(coins, 'gp').copper
  // Only a loan that runs from this giver to this recipient counts, and only while something is
  // owed. A principal of 500 with no interest matches; one paid down to 0 doesn't. If there are
  // several, the first is shown.
  const debt = table?.journal.finance?.loans.find(
    ({ purseId, lenderId, principal, interest }) =>
      purseId === from?.id && lenderId === to?.id && principal + interest > 0,
  )

  const submit = async () => {
    if (isBusy || copper === undefined || !from || !to) return
    // What somebody else took meanwhile is refused: the coins were to go with it.
    const units = chosenItem ? quantity : 0
    // Without a holding, the id goes as null with 0 units, although the quantity state still
    // stands at 1. Coins of "1" alone are sent as 100 copper, null and 0.
    const fields = { fromId: from.id, toId: to.id, copper, holdingId: chosenItem || null, quantity: units }
    if (await whileBusy(() => give(fields, { commandId }))) {
      // Typing the same gift once more would build the same inputs text, so a new id is what tells
      // the second gift from the first.
      renew()
      setCoins('')
      setItem('')
      setQuantity(1)
    }
  }

  return (
    <section id="give-holding">
      <p className="small hint mb-4">
        Coins, items, or property deeds move to another character. A property and its deed transfer together.{' '}
        {joined ? 'The party chat shows it, and the' : 'The'} dungeon master's activity report lists it.
      </p>
      {rosterError && recipients.length === 0 ? (
        <ErrorLine>{rosterError}</ErrorLine>
      ) : givers.length === 0 || recipients.length === 0 ? (
        <p>
          {isDm
            ? 'Add another character before giving something across the party.'
            : isCopy
              ? 'No other players are on this link. They are included the next time the dungeon master copies it.'
              : 'There is no one else to give to.'}
        </p>
      ) : (
        <Form className="grid gap-3" onSend={submit}>
          <div className="grid gap-3 sm:grid-cols-2">
            <SelectField
              label="From"
              required
              aria-label="Give from"
              options={[...purses, { group: 'Away from the party', options: away }]}
              value={from?.id}
              onChange={(id) => {
                // The chosen holding belongs to the former giver, so it is dropped along with its
                // quantity. Otherwise the submit would send an id that the new giver doesn't have.
                setFrom(id)
                setItem('')
                setQuantity(1)
              }}
            />
            <SelectField
              label="To"
              required
              aria-label="Give to"
              data-autofocus={!to || undefined}
              options={recipients}
              value={to?.id}
              onChange={setTo}
            />
          </div>
          {/* A table that counts in silver would give ten times what it means by a number alone. */}
          <MoneyField
            label="Coins"
            hint={copper ? `= ${formatCopper(copper)}` : 'Blank sends only a holding.'}
            aria-label="Coins to give"
            data-autofocus
            placeholder="5 gp"
            value={coins}
            onChange={setCoins}
          />
          {/* Whoever pays back by hand would pay once more as the days pass. */}
          {debt && (
            <p className="small">
              {from?.name} owes {to?.name} {formatCopper(debt.principal + debt.interest)}: {debt.name}. A gift leaves
              that as it is. Pay it back in Bank.
            </p>
          )}
          <div className={item ? 'grid grid-cols-[1fr_6rem] gap-3 max-[20rem]:grid-cols-1' : 'grid'}>
            <SelectField
              label="Holding"
              aria-label="Holding to give"
              none="No holding"
              options={offered.map((holding) => ({
                value: holding.id,
                label: `${nameOf(holding)} · × ${holding.quantity}`,
              }))}
              value={chosenItem}
              onChange={setItem}
            />
            {item && (
              <NumberField
                label="Quantity"
                aria-label="Quantity to give"
                min={1}
                max={Number.MAX_SAFE_INTEGER}
                value={quantity}
                onChange={setQuantity}
              />
            )}
          </div>
          <DialogFoot>
            <Button type="submit" disabled={isBusy}>
              {isBusy ? 'Giving…' : 'Give'}
            </Button>
          </DialogFoot>
        </Form>
      )}
    </section>
  )
}
