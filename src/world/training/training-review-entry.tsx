import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { answerId } from '#model/base/derived-id.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { parseDowntimeActivities, type TrainingRequest } from '#model/records/finance/downtime-activities.ts'
import type { ReviewCardProps } from '#shell/review/review-cards.ts'
import { ReviewDecisionCard } from '#shell/review/review-decision-card.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import {
  lacksHistory,
  reviewCommand,
  TrainingAnswerFields,
  TrainingFacts,
  useTrainingAnswer,
} from './training-request-card.tsx'
import './training.css'

/** Training that waits for the DM, in every list of requests. */
export function TrainingReviewEntry(props: ReviewCardProps) {
  const request = useLedgerValue(({ journal }) =>
    findById(parseDowntimeActivities(journal.downtimeActivities).requests, props.row.id),
  )
  return request ? <Entry {...props} request={request} /> : null
}

function Entry({ request, ...props }: ReviewCardProps & { request: TrainingRequest }) {
  const { command } = useLedgerActions()
  const edit = useTrainingAnswer(request, props.decided !== undefined)
  const answer = edit.draft
  const decide = (isApproved: boolean) =>
    command({
      ...reviewCommand(request, isApproved, answer),
      id: answerId(request.id, isApproved ? 'approve' : 'deny'),
    })
  return (
    <ReviewDecisionCard
      {...props}
      edit={edit}
      label={request.lessonOrderId ? 'Paid lesson' : 'Training'}
      {...(request.lessonOrderId && { approveLabel: `Approve · charge ${formatCopper(request.feeCopper ?? 0)}` })}
      onApprove={() => decide(true)}
      onDeny={() => decide(false)}
      {...(lacksHistory(request, answer) && {
        approveBlocked: 'It happened earlier: confirm that below, and say in the note what you know of it.',
      })}
      receiptHref="/features/downtime#hourly-downtime"
      receiptLabel="Open Time & downtime"
    >
      <div className="training-answer">
        <TrainingFacts request={request} />
        <Disclosure
          variant="inline"
          summary="Add a note"
          open={edit.isBroughtBack || request.historicalContext !== undefined}
        >
          <TrainingAnswerFields request={request} answer={answer} onChange={edit.change} />
        </Disclosure>
      </div>
    </ReviewDecisionCard>
  )
}
