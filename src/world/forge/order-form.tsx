/*
 * Lets a customer put together a smith commission in two steps: a review that prices the design,
 * then an order that sends the reviewed design. The draft holds the design, while review and fault
 * hold the outcome of the last look. An edit to the design or a change of payer clears both, so an
 * order can't follow without a fresh quote. The same submit handler serves both steps and picks
 * one by whether a review exists.
 */
import { useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt, must } from '#model/base/refusal.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { SmithDesign } from '#model/records/smithing/smith-order.ts'
import type { SmithProfile } from '#model/records/smithing/smith-profile.ts'
import { gatherLikeLots } from '#model/rules/items/like-lots.ts'
import { approvedEnchantments } from '#model/rules/smithing/commission.ts'
import { broughtLots } from '#model/rules/smithing/made-parts.ts'
import { quoteSmithCommission, type SmithQuote } from '#model/rules/smithing/quote-commission.ts'
import { useChanged } from '#platform/use-changed.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { FootBar } from '#shell/frame/foot-bar.tsx'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { inputsFor } from '#ui/controls/inputs-for.ts'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { CommissionReview } from './commission-review.tsx'
import { defaultSmithDesign } from './default-design.ts'
import { OfferedSelect } from './offered-select.tsx'
import { PartChoice } from './part-choice.tsx'

interface SmithOrderFormProps {
  table: CampaignTable
  profile: SmithProfile
  purseId: string
}

/**
 * The design stores null for no enchantment, but a select works with strings. The value none is
 * therefore shown in place of null and turned back into null when it is chosen.
 */
const noEnchantment = { value: 'none', label: 'No enchantment' }
/**
 * Shown when the draft names an item, or lacks a choice for a part, that no longer matches the
 * profile. Picking an item design builds a new default design and so resolves both.
 */
const designChanged = 'The forge design changed. Select an item design again.'

/** A customer designs a weapon or an armor, sees what it costs, and pays exactly that. */
export function SmithOrderForm({ table, profile, purseId }: SmithOrderFormProps) {
  const { shopId, items, materials, magicalForge } = profile
  // The shop id in the form key gives each forge its own draft.
  const edit = useDraft<SmithDesign>({
    form: `commission/${shopId}`,
    subject: 'commission',
    // The same default builder also serves discarding and picking another item, so both replace
    // the parts, name, engraving and enchantment as a whole. Parts chosen for one item are not
    // carried over to another.
    blank: () => defaultSmithDesign(profile),
    // Only what was written is a loss.
    isSame: ({ itemKey, name, engraving }) =>
      engraving === '' && name === items.find(({ key }) => key === itemKey)?.name,
    // Gives the draft's own words as plain text, with a blank line between name and engraving.
    // Choices from the lists are left out.
    textOf: ({ name, engraving }) => `${name}\n\n${engraving}`,
  })
  const { draft } = edit
  // Being set or not decides more than the display: it switches which button submits, enables the
  // order button and steers the submit handler.
  const [review, setReview] = useState<SmithQuote>()
  // An empty string means no fault, which lets the messages below fall back to the error of the
  // command form.
  const [fault, setFault] = useState('')
  // The brought holdings were picked from the former payer's purse, so each part goes back to
  // smith stock. Style, material, name and engraving stay, but the old quote goes, as it was made
  // for another purse.
  if (useChanged(purseId)) {
    // Somebody else pays for the same design, and brings other things.
    edit.change({ parts: draft.parts.map((part) => ({ ...part, holdingId: null })) })
    setReview(undefined)
    setFault('')
  }
  const form = useCommandForm()
  // May be undefined when the profile no longer has the item of a stored draft. The form then
  // shows an error in place of failing, and no parts are listed.
  const item = items.find(({ key }) => key === draft.itemKey)

  /** What is paid is always what was reviewed last. */
  const change = (changes: Partial<SmithDesign>) => {
    // Every field of the design goes through here and not through edit.change directly; a field
    // that skipped it could leave an outdated price on show.
    edit.change(changes)
    setReview(undefined)
    setFault('')
    form.hush()
  }
  const { field } = inputsFor(draft, change)
  // Prices the draft without sending anything. The lots brought for the parts are gathered first,
  // and the quote is worked out on that gathered table, not on the table as passed in.
  const look = () => {
    const gathered = gatherLikeLots(table, broughtLots(table, shopId, draft))
    // A refusal comes back as a string and a success as a quote object. The type test below fills
    // exactly one of review and fault and clears the other.
    const quote = attempt(() => quoteSmithCommission(gathered, shopId, purseId, draft))
    setReview(typeof quote === 'string' ? undefined : quote)
    setFault(typeof quote === 'string' ? quote : '')
    form.hush()
  }
  // Sends the reviewed design and its before value, both taken from the quote and not from the
  // live draft. What is ordered is therefore the same design that the shown price belongs to.
  const place = async () => {
    const isPlaced = await form.send(() => {
      must(review, 'Review the commission first.')
      return { kind: 'smith-order', shopId, purseId, design: review.terms.design, before: review.before }
    })
    // What was refused has to be looked at again.
    setReview(undefined)
    // The draft goes only once the order has been placed. After a refusal the design stays as it
    // was, but without its review, so the customer looks at it again before another try.
    if (isPlaced) edit.discard()
  }
  return (
    <Form
      className="forge-order"
      onSend={() => {
        // Ignores a submit while an order is being sent, so that one review isn't placed twice.
        if (form.isBusy) return
        // Pressing Enter in a field also ends up here. The first submit reviews; the next one,
        // with the design unchanged, places the order.
        if (review) void place()
        else look()
      }}
    >
      <fieldset disabled={form.isBusy}>
        <div className="forge-fields">
          <OfferedSelect
            label="Item design"
            value={draft.itemKey}
            options={items.map(({ key, name, kind }) => ({ value: key, label: `${name} · ${kind}` }))}
            onChange={(itemKey) => change(defaultSmithDesign(profile, itemKey))}
          />
          <TextField label="Unique item name" required maxLength={160} {...field('name')} />
        </div>
        {!item && <ErrorLine>{designChanged}</ErrorLine>}
        <div className="forge-parts">
          {item?.parts.map((part) => {
            // Matched by part key, not by position, so a reordered profile still finds the right
            // choice. A part without a choice shows an error instead of a default that the
            // customer never picked.
            const choice = draft.parts.find(({ partKey }) => partKey === part.key)
            return choice ? (
              <PartChoice
                key={part.key}
                {...{ table, purseId, part, materials, choice }}
                onChange={(changed) => change({ parts: draft.parts.map((each) => (each === choice ? changed : each)) })}
              />
            ) : (
              <ErrorLine key={part.key}>{designChanged}</ErrorLine>
            )
          })}
        </div>
        <div className="forge-fields">
          <LongTextField label="Engraving" rows={2} maxLength={500} {...field('engraving')} />
          <OfferedSelect
            label="Enchantment"
            hint={!magicalForge && 'Enchantments require a DM-enabled magical forge.'}
            value={draft.enchantmentKey ?? noEnchantment.value}
            options={[
              noEnchantment,
              ...approvedEnchantments(profile).map(({ key, name, copper, days }) => ({
                value: key,
                label: `${name} · ${formatCopper(copper)} · +${countOf(days, 'day')}`,
              })),
            ]}
            onChange={(key) => change({ enchantmentKey: key === noEnchantment.value ? null : key })}
          />
        </div>
      </fieldset>
      <DraftNotice of={{ ...edit, discard: () => change(defaultSmithDesign(profile)) }} />
      {review && <CommissionReview quote={review} />}
      <FormMessages error={fault || form.error} notice={form.notice} />
      <FootBar label="Commission" className="forge-foot">
        {review && (
          <p>
            <strong className="figure">{formatCopper(review.terms.costCopper)}</strong>
            <span className="small hint">
              {findById(table.purses, purseId)?.name} pays · {countOf(review.terms.workDays, 'downtime day')}
            </span>
          </p>
        )}
        <Button variant={review ? 'outline' : 'primary'} type={review ? 'button' : 'submit'} onClick={review && look}>
          Review commission
        </Button>
        <Button variant={review ? 'primary' : 'outline'} type="submit" disabled={!review || form.isBusy}>
          {form.isBusy ? 'Saving…' : 'Place paid commission'}
        </Button>
      </FootBar>
    </Form>
  )
}
