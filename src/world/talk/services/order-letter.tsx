/*
 * Lets the payer pick a recipient and write the letter that a courier will carry. Both choices are
 * read from the order's draft but changed through the order's separate letter object, which the
 * draft notice is given as well. Nothing is sent from here.
 */
import { useId } from 'react'
import { formatCopper, formatTenths } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { courierRecipients, letterPriceCopper } from '#model/rules/services/letters.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { TextArea } from '#ui/controls/text-area.tsx'
import type { OrderFormProps } from './order-form.tsx'

/** To whom a courier rides, and with what words. */
export function Letter({ order, table, payer: { id: payerId, name: payer } }: OrderFormProps) {
  const { provider, offer, draft, letter } = order
  // Gives the recipients' radio buttons one shared name, distinct from those of other groups on
  // the page.
  const group = useId()
  // Includes people who can't be written to: their reason stands in "blocked", and an empty string
  // there means that they can be chosen.
  const recipients = courierRecipients(table, provider, payerId)
  // A blocked recipient is listed but disabled, with the reason in place of the distance and no
  // price. Distances are in tenths of a mile, so 125 stands for 12.5 miles. Where the distance is
  // absent it counts as 0, and the price is left out too.
  return (
    <>
      <fieldset>
        <legend className="caps">To</legend>
        {recipients.map(({ npcId, name, placeName, deciMiles = 0, days = 1, blocked }) => (
          <RadioRow
            key={npcId}
            name={group}
            label={name}
            hint={blocked || `${placeName} · ${formatTenths(deciMiles)} mi · ${countOf(days, 'downtime day')}`}
            end={!blocked && deciMiles > 0 && formatCopper(letterPriceCopper(deciMiles, offer.priceCopper))}
            checked={draft.recipientId === npcId}
            disabled={blocked !== ''}
            onChoose={() => letter.change({ recipientId: npcId })}
          />
        ))}
        {recipients.length === 0 && (
          <p>
            {payer} hasn't met anyone to write to yet. Say something to somebody under “Message”, and they can get your
            letters once you are elsewhere.
          </p>
        )}
        <p className="small hint">
          NPCs {payer} has met and can see, at places the courier serves. Hidden NPCs and places {payer} doesn't know
          aren't listed.
        </p>
      </fieldset>
      <fieldset>
        <legend className="caps">Letter</legend>
        <TextArea
          aria-label="Letter text"
          rows={4}
          maxLength={2000}
          value={draft.letterText}
          onChange={(letterText) => letter.change({ letterText })}
        />
        <DraftNotice of={letter} />
        <p className="small hint">
          Only you, the DM and whoever speaks for the recipient read it. It is delivered into your thread with the
          recipient; the DM (or their controller) answers there.
        </p>
      </fieldset>
    </>
  )
}
