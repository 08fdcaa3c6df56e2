/*
 * Takes a new listing as text fields, turns them into a record when sent, and hands that to
 * `onAdd`. The fields live in a draft, so they outlast a refused attempt. Reading the text happens
 * inside the command run, which is how a bad price or quantity ends up as a message in the form.
 * After a success the draft is settled to blank fields.
 */
import { readMoney } from '#model/base/money/read-money.ts'
import { must } from '#model/base/refusal.ts'
import { readNumber } from '#model/base/money/read-number.ts'
import type { Listing } from '#model/records/trade/listing.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FormField } from '#ui/controls/form-field.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { NumberText } from '#ui/controls/number-input.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { MoneyField } from '#ui/money/money-input.tsx'

/**
 * What the poster decides; the listing's id is not among it.
 */
type NewListing = Pick<Listing, 'name' | 'kind' | 'copper' | 'quantity' | 'notes'>

const kinds = { property: 'Property', item: 'Holding' }

/**
 * All of it text, as typed. Quantity starts at one piece, because leaving it empty has a meaning
 * of its own.
 */
const blank = { name: '', price: '', quantity: '1', notes: '' }

/** What the fields say; what is wrong with them is told. */
function listingOf({ name, price, quantity, notes }: typeof blank, kind: Listing['kind']): NewListing {
  // Throws on a price that can't be read, so its message may come before the one below.
  const { copper } = readMoney(price, 'gp')
  // Compares with undefined rather than testing for truth, so a price of 0 passes. A name made of
  // spaces does not.
  must(name.trim() && copper !== undefined, 'Enter a name and a valid coin price.')
  // Three outcomes: blank gives null for unlimited, "0" gives 0, and unreadable text gives
  // undefined, which the next check refuses. Null must not be caught there.
  const units = quantity.trim() === '' ? null : readNumber(quantity).number
  must(units !== undefined, 'Choose a whole quantity of zero or more, or leave blank for unlimited.')
  return { name: name.trim(), kind, copper, quantity: units, notes: notes.trim() }
}

/** Offers a holding or a property on the market. */
export function ListingPostForm({ onAdd }: { onAdd: (listing: NewListing) => Promise<CommandOutcome> }) {
  const edit = useDraft({
    form: 'market-listing',
    subject: 'listing',
    // The cast keeps the draft's kind open to both values instead of the one it starts with.
    blank: () => ({ ...blank, kind: 'property' as Listing['kind'] }),
  })
  const { isBusy, error, notice, run, hush } = useCommandForm({
    done: 'Listing posted.',
    failed: 'Listing could not be saved. Your draft is retained.',
  })
  const { draft } = edit
  const { kind } = draft
  const change = (part: Partial<typeof draft>) => {
    hush()
    edit.change(part)
  }
  // Binds the text inputs to `change`, so that typing hushes the form as well as updating the
  // draft.
  const { field } = inputsFor(draft, change)
  // `listingOf` is called within an async function, so whatever it throws becomes a rejected
  // promise for `run` to handle instead of escaping from the event handler. Settling keeps the
  // chosen kind, which spares choosing it again when several holdings are posted in a row.
  return (
    <Form
      className="listing-post sheet"
      data-tone="paper"
      aria-label="Post a listing"
      onSend={() =>
        run(
          async () => onAdd(listingOf(draft, kind)),
          () => edit.settle({ ...blank, kind }),
        )
      }
    >
      <div className="field listing-kind">
        <span className="label" aria-hidden>
          Kind
        </span>
        <SegmentedControl label="Listing kind" {...edit.field('kind')} options={kinds} />
      </div>
      <TextField
        label="Name"
        aria-label="Listing name"
        placeholder={kind === 'property' ? 'Old mill' : 'Wagon'}
        {...field('name')}
      />
      <MoneyField label="Price" aria-label="Listing price" placeholder="80 gp" {...field('price')} />
      <FormField label="Quantity" hint="Blank if unlimited">
        <NumberText aria-label="Listing quantity" {...field('quantity')} />
      </FormField>
      <div className="listing-note">
        <TextField label="Note, optional" aria-label="Listing note, optional" {...field('notes')} />
      </div>
      <Button type="submit" disabled={isBusy}>
        Post listing
      </Button>
      <div className="listing-wide empty:hidden">
        <DraftNotice of={edit} />
        <FormMessages error={error} notice={notice} />
      </div>
    </Form>
  )
}
