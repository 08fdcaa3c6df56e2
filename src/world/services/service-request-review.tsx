/*
 * Lets the DM answer a requested service, and supplies the wording for requests that other lists
 * share. ServiceReviewCard finds the order for a review row, and Card keeps the answer as a draft,
 * checks the order against the present table and turns the draft into an approve or deny command.
 * A request about an item needs more than a yes: what the NPC says, and optionally a new name. The
 * text under the checks is rebuilt from the same draft, so it tells what approving would do with
 * the present ticks.
 */
import { Check, X } from 'lucide-react'
import { useMemo } from 'react'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { campaignTimeLabel } from '#model/base/campaign-time-text.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ServiceOrder } from '#model/records/places/service-order.ts'
import { readServices } from '#model/records/places/services-state.ts'
import { serviceProviderLabel } from '#model/rules/services/service-labels.ts'
import { serviceOrderChecks } from '#model/rules/services/service-order-checks.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { GoodsInTruth } from '#shell/review/goods-in-truth.tsx'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import './services.css'

/** A service that waits for the DM, in every list of requests. */
export function ServiceReviewCard(props: ReviewCardProps) {
  // The row's id is the id of the order. The lookup stands apart from Card so that the hooks there
  // run only when an order exists; without one, nothing is drawn.
  const order = findById(readServices(props.table.journal.services).orders, props.row.id)
  return order && <Card {...props} order={order} />
}

function Card({ table, order, ...props }: ReviewCardProps & { order: ServiceOrder }) {
  const { command } = useLedgerActions()
  const { id, purseId, terms } = order
  const { item, npcName, priceCopper } = terms
  // The holding's present name comes first, then the name kept in the order's terms, for a holding
  // that is gone. Without an item it is empty and goes unused.
  const trueName = (item && findById(table.holdings, item.holdingId)?.name) ?? item?.name ?? ''
  const edit = useDraft({
    form: `service-answer/${id}`,
    subject: 'answer to a service request',
    // The name starts as the true name, so ticking the rename without typing sends that name.
    // Appending to the notes is on from the start, renaming is not.
    blank: () => ({ note: '', text: '', appendToNotes: true, renames: false, name: trueName }),
    textOf: ({ text, note }) => [text, note].filter(Boolean).join('\n\n'),
    isOver: props.decided !== undefined,
  })
  const { draft: answer } = edit
  // Memoized because Card renders on each keystroke in the answer, while the outcome depends only
  // on the table and the order. A change to either runs the checks again.
  const checks = useMemo(() => serviceOrderChecks(table, order), [table, order])
  // Trimmed, so a note of mere spaces counts as none and keeps Deny blocked.
  const reason = answer.note.trim()
  // The common part of both commands. The reason goes along on approval too, where it may be
  // empty.
  const review = { kind: 'service-review', orderId: id, before: order, reason } as const
  // Undefined for a service without an item. `rename` is present only when the box is ticked, so
  // leaving it out means keeping the name, while an empty string means that the DM ticked the box
  // and cleared the field.
  const reveal = item && {
    text: answer.text.trim(),
    appendToNotes: answer.appendToNotes,
    ...(answer.renames && { rename: answer.name.trim() }),
  }
  // A failing check is told first, since no wording can make up for it. After that an item needs a
  // text, and a name if it is to be renamed. The empty string means nothing is in the way, and the
  // card then gets no `approveBlocked` at all.
  const blocked = checks.some(({ ok }) => !ok)
    ? 'Approve stays disabled until every check passes. Deny with a reason, or leave it open.'
    : reveal && (!reveal.text || reveal.rename === '')
      ? `Write what ${npcName} says, and a name if you rename the item.`
      : ''
  const price = formatCopper(priceCopper)
  const payer = findById(table.purses, purseId)?.name ?? 'A character'
  // Denying needs only a reason and stays possible while checks fail. The goods list the item
  // first and then what was contributed to the request. A passing check's icon is hidden from
  // screen readers, while a failing one is read out as "Fails:".
  return (
    <ReviewDecisionCard
      {...props}
      edit={edit}
      label="Service request"
      what={requestTitle(order)}
      approveLabel={`${item ? 'Answer' : 'Approve'} · charge ${price}`}
      {...(blocked && { approveBlocked: blocked })}
      onApprove={() => command(answerTo(id, { ...review, decision: 'approve', ...(reveal && { reveal }) }))}
      denyLabel="Deny · moves nothing"
      denyBlocked={reason === ''}
      onDeny={() => command(answerTo(id, { ...review, decision: 'deny' }))}
      receiptHref={`/shop/${encodeURIComponent(terms.shopId)}#services`}
      receiptLabel="Open the shop's services"
    >
      <div role="group" aria-label={`Service request ${terms.offer.name}`} className="service-request" data-every-tap>
        <RequestFacts table={table} order={order} />
        <GoodsInTruth sides={[{ items: [...(item ? [item] : []), ...order.request.contributions] }]} />
        <div>
          <p className="small hint">Rechecked now (runs again on approve):</p>
          <ul className="service-checks">
            {checks.map(({ ok, text }, index) => (
              <li key={index} className={ok ? undefined : 'is-failing'}>
                {ok ? <Check className="ico" aria-hidden /> : <X className="ico" aria-label="Fails:" role="img" />}
                {text}
              </li>
            ))}
          </ul>
          <p className="small hint pt-2">{effectOf(order, payer, answer)}</p>
        </div>
        <div className="service-part">
          {item && (
            <>
              <LongTextField
                label={`What ${npcName} says (the player receives this)`}
                rows={3}
                maxLength={2000}
                {...edit.field('text')}
              />
              <div>
                <CheckboxRow
                  label="Add this to the item's notes"
                  hint="Appends a dated line; the old notes stay."
                  {...edit.tick('appendToNotes')}
                />
                <CheckboxRow label="Rename the item" {...edit.tick('renames')} />
              </div>
              {answer.renames && <TextField label="New name" maxLength={160} {...edit.field('name')} />}
            </>
          )}
          <LongTextField
            label="Note to the player (optional on approve, must be given on deny)"
            rows={2}
            maxLength={900}
            {...edit.field('note')}
          />
        </div>
      </div>
    </ReviewDecisionCard>
  )
}

/** "Identify Odd ring", "Cure Wounds on Ana". */
export function requestTitle({ terms: { offer, item, beneficiaries } }: ServiceOrder): string {
  // Parts that are missing drop out together with their space. Several beneficiaries are joined by
  // commas, as in "Cure Wounds on Ana, Bo".
  const who = beneficiaries.map(({ name }) => name).join(', ')
  return [offer.name, item?.name, who && `on ${who}`].filter(Boolean).join(' ')
}

/** What approving does, to the end. */
function effectOf(
  { terms }: ServiceOrder,
  payer: string,
  answer: { appendToNotes: boolean; renames: boolean },
): string {
  const { item, npcName, shopName, priceCopper, components, lessons } = terms
  // Lessons must be handled first: the sentences further down speak of a payment on approval,
  // which doesn't hold for sessions that are paid one by one.
  if (lessons) {
    return 'Approving charges nothing yet: each session is paid once you approve it. It does not change any sheet.'
  }
  const price = formatCopper(priceCopper)
  if (item) {
    // With both boxes ticked this reads "notes and name". With neither it is empty, and so is
    // `update`, which leaves the sentence whole without the extra clause.
    const changed = [answer.appendToNotes && 'notes', answer.renames && 'name'].filter(Boolean).join(' and ')
    const update = changed && `; the same command updates the item's ${changed}`
    return `Approving charges ${payer} ${price} once and posts the answer to ${payer}'s thread with ${npcName}${update}. Attunement and charges are not touched. If it was unidentified, players then read its true name, notes and value.`
  }
  // Only a component that is both consumed and brought by the party counts. One that the provider
  // supplies is part of the price, and one that isn't consumed stays with its owner.
  const isUsedUp = components.some(({ consumed, supplied }) => consumed && supplied === 'party')
  return `Approving pays ${shopName} ${price} from ${payer} (one ledger line)${isUsedUp ? ' and consumes the item they bring' : ''}. It does not change any sheet.`
}

/** Who asks whom, where, and what goes into it. */
export function RequestFacts({ table, order }: { table: CampaignTable; order: ServiceOrder }) {
  const { terms, purseId, orderedDay, orderedMinute } = order
  const { npcName, shopName, placeName, components, item, letter, lines, offer } = terms
  const payer = findById(table.purses, purseId)?.name ?? 'A character'
  // What the provider supplies stands last among the lines, and has its own words here.
  const supplies = components.filter(({ supplied }) => supplied === 'provider').length
  // Lines for supplied components are cut from the end, because the components tell them again
  // below. With four lines and one supplied component, the first three remain. A line that merely
  // repeats the offer's name is dropped as well. This relies on the order of the lines, so a line
  // added after the supplied ones would be cut in their place.
  const parts = [
    ...(letter ? [`To ${letter.recipientName}: “${letter.text}”`] : []),
    // How many, how long and at what rate.
    ...lines.slice(0, lines.length - supplies).flatMap(({ label }) => (label === offer.name ? [] : label)),
    ...components.map(({ label, supplied, holdingName, copper }) =>
      supplied === 'party'
        ? `${label}: ${payer}'s own (${holdingName || label})`
        : `${label}: supplied (+${formatCopper(copper)})`,
    ),
  ]
  // The notes are read live from the holding; those kept in the order serve only when the holding
  // is gone or has no notes field. Live notes that are empty count as present and show as "none",
  // so older notes don't come back.
  const notes = item && (findById(table.holdings, item.holdingId)?.notes ?? item.notesBefore)
  // The facts are joined into sentences, and with no facts the paragraph simply ends after the
  // place.
  return (
    <p>
      <Badge>{serviceProviderLabel(terms)}</Badge> <Badge>{campaignTimeLabel(orderedDay, orderedMinute)}</Badge> {payer}{' '}
      asks {npcName} at {shopName}, {placeName}.{parts.length > 0 && ` ${parts.join('. ')}.`}
      {item && ` Item notes now: “${notes || 'none'}”`}
    </p>
  )
}
