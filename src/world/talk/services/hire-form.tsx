/*
 * Draws the form for a staff contract that is about to be proposed or begun. It holds no state:
 * the chosen property and the name come in with the draft, and every edit goes back through change
 * as a partial draft with just the field that changed. The replies that send the contract aren't
 * part of the form; hireReplies makes them from the same OpenHire, so both follow one draft.
 */
import { wageLabel } from '#model/rules/services/service-labels.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { ChipButton } from '#ui/controls/chips.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import type { OpenHire } from './hire.ts'
import '../../counter/counter.css'
import './services.css'

/** A contract on the counter: where somebody would work, and for what. */
export function HireForm({ hire: { role, draft, places, isDm, change } }: { hire: OpenHire }) {
  // Serves as the visible heading and as the section's accessible name, which keeps the two the
  // same.
  const title = `Hire · ${role.name}`
  // isDm alters the badge and the closing sentence, but not the fields. With no places the
  // property buttons give way to a sentence, and the name can still be edited.
  return (
    <section className="talk-counter talk-order" aria-label={title}>
      <div className="talk-counter-head">
        <h3 className="subheading">{title}</h3>
        <span className="flex flex-wrap gap-1.5">
          <Badge>Existing staff contract</Badge>
          {!isDm && <Badge>DM review</Badge>}
        </span>
      </div>
      <div className="order-choices">
        <fieldset>
          <legend className="caps">Property</legend>
          {places.length > 0 ? (
            <div role="group" aria-label="Property to staff" className="flex flex-wrap gap-2">
              {places.map(({ id, name }) => (
                <ChipButton key={id} pressed={id === draft.propertyId} onClick={() => change({ propertyId: id })}>
                  {name}
                </ChipButton>
              ))}
            </div>
          ) : (
            <p>The party owns no property to staff.</p>
          )}
        </fieldset>
        <TextField
          label="Name on the contract"
          maxLength={160}
          value={draft.name}
          onChange={(name) => change({ name })}
        />
      </div>
      <section className="sheet order-total" data-tone="paper" aria-label="Total">
        <dl className="lines">
          <FactRow label="Wage">{wageLabel(role)}</FactRow>
          <FactRow label="Paid now">Nothing</FactRow>
        </dl>
        <p className="say">
          {isDm ? 'It begins at once' : 'A proposal only. The DM approves it in Review Inbox'}; wages are then paid by
          the property's staff rules over approved downtime, as for any staff contract.
        </p>
      </section>
    </section>
  )
}
