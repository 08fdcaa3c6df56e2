/*
 * Puts a pending training request into the DM's review lists and decides what the DM must state
 * before approving. The request is looked up in the journal by the row's id and then checked
 * against the rules for a training pair. The outcome either leaves approval open or blocks it with
 * a reason until note and confirmation are there. Answer and command come from the request card,
 * so both places work on the same draft.
 */
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { answerTo } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { attempt } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { parseDowntimeActivities, type TrainingRequest } from '#model/records/finance/downtime-activities.ts'
import { checkTrainingPair } from '#model/rules/training/training-pair.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { reviewCommand, TrainingAnswerFields, TrainingFacts, useTrainingAnswer } from './training-request-card.tsx'
import './training.css'

/** Training that waits for the DM, in every list of requests. */
export function TrainingReviewEntry(props: ReviewCardProps) {
  const { table, row } = props
  // The row brings only an id, so the request is read afresh from the journal. If it is not there,
  // the entry renders nothing.
  const request = findById(parseDowntimeActivities(table.journal.downtimeActivities).requests, row.id)
  return request ? <Entry {...props} request={request} asked={askedOfDm(table, request)} /> : null
}

/** What the DM has to say before it can be approved. */
interface Asked {
  why: string
  /** It must have happened before: they have parted since, or the NPC has learned more. */
  isEarlier: boolean
}

/**
 * The order matters. A paid lesson needs no statement and leaves first. A request with historical
 * context is not measured by today's pair check, since it speaks of an earlier time. Only then is
 * the pair checked as training of now.
 */
function askedOfDm(table: CampaignTable, request: TrainingRequest): Asked | undefined {
  if (request.lessonOrderId !== undefined) return undefined
  const wayOn = 'confirm that above, and say in the note what you know of it.'
  if (request.historicalContext !== undefined) return { why: `It happened earlier: ${wayOn}`, isEarlier: true }
  // A refusal comes back as a string, which is shown as the reason. The DM may still approve by
  // confirming that it happened before.
  const pair = attempt(() => checkTrainingPair(table, { ...request, isHistorical: false, isLesson: false }))
  if (typeof pair === 'string') return { why: `${pair} If it happened before that, ${wayOn}`, isEarlier: true }
  const levels = 'The sheets don’t tell whether the NPC’s level is no higher: say in the note that you have seen to it.'
  return pair.verify ? { why: levels, isEarlier: false } : undefined
}

function Entry({ request, asked, ...props }: ReviewCardProps & { request: TrainingRequest; asked: Asked | undefined }) {
  const { command } = useLedgerActions()
  const edit = useTrainingAnswer(request, props.decided !== undefined)
  const answer = edit.draft
  // The note is needed whenever something is asked, the tick only for earlier training. With
  // unclear levels a note is enough; with `isEarlier` a note without the tick still blocks.
  const isSaid = answer.note.trim() !== '' && (answer.isConfirmed || !asked?.isEarlier)
  const decide = (isApproved: boolean) => command(answerTo(request.id, reviewCommand(request, isApproved, answer)))
  // Only approval is blocked, so the DM can deny without a word. The note fields start open when
  // something is asked or a draft was brought back, so that neither stays hidden behind the
  // disclosure.
  return (
    <ReviewDecisionCard
      {...props}
      edit={edit}
      label={request.lessonOrderId ? 'Paid lesson' : 'Training'}
      {...(request.lessonOrderId && { approveLabel: `Approve · charge ${formatCopper(request.feeCopper ?? 0)}` })}
      onApprove={() => decide(true)}
      onDeny={() => decide(false)}
      {...(asked && !isSaid && { approveBlocked: asked.why })}
      receiptHref="/features/downtime#hourly-downtime"
      receiptLabel="Open Time & downtime"
    >
      <div className="training-answer">
        <TrainingFacts request={request} />
        <Disclosure variant="inline" summary="Add a note" open={edit.isBroughtBack || asked !== undefined}>
          <TrainingAnswerFields request={request} answer={answer} onChange={edit.change} />
        </Disclosure>
      </div>
    </ReviewDecisionCard>
  )
}
