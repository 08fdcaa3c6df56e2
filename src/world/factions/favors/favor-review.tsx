/*
 * Renders one favor request as a card in the lists of requests, where it can be approved or denied
 * with an optional reply. The row's id is looked up in the table to find the faction and the
 * request; the decision then goes out as a favor-decision command, and the shared card handles the
 * rest through the props passed on to it.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { aroundNames } from '#model/base/text.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { factionStanding } from '#model/rules/factions/party-standing.ts'
import { askedFavor } from '#model/rules/review/favor.ts'
import { useTextDraft } from '#shell/drafts/use-draft.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { TextField } from '#ui/controls/text-field.tsx'

/** What somebody asks of a faction, in every list of requests. */
export function FavorReview(props: ReviewCardProps) {
  const { command } = useLedgerActions()
  const asked = askedFavor(props.table, props.row.id)
  // Called before the early return below, since hooks must run in the same order on every render.
  // A row that already has a decision marks its draft as over.
  const edit = useTextDraft({
    form: `favor-reply/${props.row.id}`,
    subject: 'reply to a favor request',
    isOver: props.decided !== undefined,
  })
  // The row's id may lead to no favor request, and then there is nothing to draw.
  if (!asked) return null
  const { faction, request } = asked
  const { id: requestId, name, kind, cost, characterId, note } = request
  // Approving moves no item, so an approved item request turns the receipt link into the way to
  // Add loot; other outcomes link to the faction.
  const isOwed = kind === 'item' && props.decided?.outcome === 'approved'
  const { favor } = factionStanding(faction, characterId)
  const words = edit.text.trim()
  // Returns what the command returns, so the card receives the result of the press. The reply is
  // sent only if something is left after trimming.
  const decide = (approve: boolean) =>
    command(
      answerTo(requestId, {
        kind: 'favor-decision',
        factionId: faction.id,
        requestId,
        approve,
        ...(words && { reply: words }),
      }),
    )
  // The row's props are spread first, so the ones named after them win. Approval is blocked only
  // when Favor is below the cost: 4 against 5 blocks it, 5 against 5 doesn't.
  return (
    <ReviewDecisionCard
      {...props}
      edit={edit}
      label="Favor"
      what={
        <>
          <strong>{name}</strong> from {aroundNames(faction.name)} · {cost} Favor
          {!props.decided && <small>Has {favor} Favor with them</small>}
        </>
      }
      onApprove={() => decide(true)}
      {...(favor < cost && { approveBlocked: 'Not enough Favor' })}
      denyLabel="Deny"
      onDeny={() => decide(false)}
      receiptHref={isOwed ? '/party?action=add' : `/features/factions?faction=${encodeURIComponent(faction.id)}`}
      receiptLabel={isOwed ? 'Hand the item over with Add loot' : 'Open Factions'}
    >
      <div className="grid gap-2">
        {note && <p>“{note}”</p>}
        <Disclosure variant="inline" summary="Add a reply" open={edit.isBroughtBack}>
          <TextField label="Reply (optional)" maxLength={500} value={edit.text} onChange={edit.write} />
        </Disclosure>
      </div>
    </ReviewDecisionCard>
  )
}
