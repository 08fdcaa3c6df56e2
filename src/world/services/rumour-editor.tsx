/*
 * Edits a provider's rumours without keeping any state of its own. A row reports the changed keys
 * of one rumour, RumourEditor puts them into a new copy of the list, and the caller receives that
 * whole list. What is typed therefore shows only once the caller passes the new list back in.
 */
import { randomId } from '#contract/cryptography.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { ServiceRumour } from '#model/records/places/service-rumour.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { intoNewRow } from '#ui/into-new-row.ts'
import { CopperField } from './fields.tsx'

interface RumourEditorProps {
  rumours: readonly ServiceRumour[]
  onChange: (rumours: ServiceRumour[]) => void
}

/** What an innkeeper tells for money. */
export function RumourEditor({ rumours, onChange }: RumourEditorProps) {
  // The rumour is matched by object identity, not by id, and keeps its place in the list. The
  // others are passed on as the same objects, which later matches depend on.
  const change = (rumour: ServiceRumour, changes: Partial<ServiceRumour>) =>
    onChange(rumours.map((each) => (each === rumour ? { ...each, ...changes } : each)))
  const add = () => {
    // A new rumour starts complete, with sample words and a price of 50 copper, so no field is
    // blank before the DM gets to it. The id is made here because the rows are keyed by it, which
    // keeps a row in place while its teaser is being retyped.
    const rumour: ServiceRumour = {
      id: randomId(),
      teaser: 'A new rumour',
      text: 'What the innkeeper says.',
      priceCopper: 50,
      once: 'character',
      buyers: [],
    }
    onChange([...rumours, rumour])
  }
  return (
    <section className="service-part">
      <h4 className="caps">Rumours</h4>
      <p className="small hint">
        Players see the teaser and price. The full text stays with you until a character buys it; then it arrives in
        that character's private thread with this NPC.
      </p>
      <div className="border-t border-ruled">
        {rumours.map((rumour) => (
          <RumourRow
            key={rumour.id}
            rumour={rumour}
            onChange={(changes) => change(rumour, changes)}
            onRemove={() => onChange(rumours.filter((each) => each !== rumour))}
          />
        ))}
      </div>
      <Button variant="secondary" className="justify-self-start" onClick={intoNewRow(add)}>
        Add rumour
      </Button>
    </section>
  )
}

interface RumourRowProps {
  /**
   * The row gets the rumour as it stands in the list and hands back only what differs, so it
   * needn't know about its neighbours.
   */
  rumour: ServiceRumour
  onChange: (changes: Partial<ServiceRumour>) => void
  onRemove: () => void
}

function RumourRow({ rumour, onChange, onRemove }: RumourRowProps) {
  // `text` and `buyers` may be missing from a record. The defaults give the text field a string to
  // show and let the buyers be counted as none.
  const { teaser, text = '', priceCopper, once, buyers = [] } = rumour
  // The full text is wired by hand below because it needs the default from above; the other inputs
  // take their value straight from the rumour.
  const { field } = inputsFor(rumour, onChange)
  // The title and the hint are built from the live values, so a folded row follows the edits. A
  // rumour sold once per party with two buyers reads "Once per party · bought by 2".
  return (
    <FoldSection
      title={
        <span className="service-offer-title">
          <span>{teaser}</span>
          <span className="figure">{formatCopper(priceCopper)}</span>
        </span>
      }
      hint={`Once per ${once} · ${buyers.length > 0 ? `bought by ${buyers.length}` : 'not bought'}`}
    >
      <div className="service-fields">
        <div className="service-wide">
          <TextField label="Teaser (players see this)" maxLength={300} {...field('teaser')} />
        </div>
        <div className="service-wide">
          <LongTextField
            label="Full text (DM only until bought)"
            maxLength={2000}
            value={text}
            onChange={(text) => onChange({ text })}
          />
        </div>
        <CopperField label="Price (copper)" {...field('priceCopper')} />
        <SelectField
          label="Can be bought"
          options={{ character: 'Once per character', party: 'Once per party' }}
          {...field('once')}
        />
        <Button variant="remove" className="justify-self-start" onClick={onRemove}>
          Remove rumour<span className="read-aloud"> {teaser}</span>
        </Button>
      </div>
    </FoldSection>
  )
}
