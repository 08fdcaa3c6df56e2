/*
 * Shows one training request with its facts, and offers what can still be done with it: the DM may
 * decide on it, a player may cancel it. The DM first picks a side and then gets a form with a
 * note, whose content becomes the review command. Facts, answer fields, answer draft and command
 * builder are exported, so that another view of the same request shows and sends the same things.
 * The draft is keyed by request id, which lets a note begun in one place go on in another.
 */
import { useState } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { TrainingRequest } from '#model/records/finance/downtime-activities.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionButton, WorldActionForm } from '#shell/world-action-form.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import { Person } from '#ui/icons/person.tsx'
import { takeOver } from '#ui/take-over.ts'
import { formatHours, trainingCategoryLabels } from './words.ts'

/**
 * `dm` chooses between review and cancelling, and neither is offered once the request is no longer
 * pending.
 */
interface TrainingRequestCardProps {
  request: TrainingRequest
  dm: boolean
  locked: boolean
}

/** Hours that somebody asked for, and what became of it. */
export function TrainingRequestCard({ request, dm, locked }: TrainingRequestCardProps) {
  // In a paid lesson `trainerName` is the learner and `npcName` the teacher, which is why the
  // heading below has two forms. The fee counts as 0 when the request names none.
  const { id, trainerName, npcName, topic, minutes, lessonOrderId, feeCopper = 0, status } = request
  // `locked` works in two ways here: the DM's buttons stay visible but disabled, while a player's
  // cancel button is not shown at all. Cancelling sends the whole request along as `before`, as it
  // stood on the card.
  return (
    <article className={status === 'pending' ? 'training-request is-waiting' : 'training-request'}>
      <Person name={trainerName} small />
      <div className="training-asked">
        <h3 className="name">
          {lessonOrderId ? (
            `${trainerName} learns ${topic} from ${npcName} · ${formatHours(minutes)} h`
          ) : (
            <>
              {trainerName} <span className="arrow">→</span> {npcName}
            </>
          )}
        </h3>
        {lessonOrderId && (
          <p className="small">
            <Badge>Paid lesson</Badge> Fee {formatCopper(feeCopper)}, charged once when the DM approves it.
          </p>
        )}
        <TrainingFacts request={request} />
        {status === 'pending' && dm && <TrainingReviewForm request={request} locked={locked} />}
        {status === 'pending' && !dm && !locked && (
          <WorldActionButton input={{ kind: 'downtime-training-cancel', requestId: id, before: request }}>
            Cancel training request
          </WorldActionButton>
        )}
      </div>
    </article>
  )
}

/** All that a request says, whoever reads it. */
export function TrainingFacts({ request }: { request: TrainingRequest }) {
  const { category, topic, minutes, status, description, historicalContext, className, reviewNote } = request
  // Parts that are missing or empty become falsy and are filtered out before rendering. The text
  // of each fact also serves as its key, and the labels in front help to keep the keys apart when
  // two fields say the same.
  const facts = [
    description,
    historicalContext && `Historical context: ${historicalContext}`,
    className && `Class comparison: ${className}`,
    reviewNote && `DM review: ${reviewNote}`,
  ]
  return (
    <>
      <p className="small hint">
        {trainingCategoryLabels[category]} · {topic} · {countOf(formatHours(minutes), 'hour')} · {status}
      </p>
      {facts.filter(Boolean).map((fact) => (
        <p key={fact} className="small wrap-anywhere whitespace-pre-line">
          {fact}
        </p>
      ))}
    </>
  )
}

/**
 * `isConfirmed` is the DM's word that earlier training really took place. It is asked for with a
 * checkbox that paid lessons do not have.
 */
interface TrainingAnswer {
  note: string
  isConfirmed: boolean
}

/** The DM's command for an answer. */
export function reviewCommand(request: TrainingRequest, approve: boolean, { note, isConfirmed }: TrainingAnswer) {
  const { id: requestId } = request
  // This is either `false` or an object with the one flag. Spreading `false` adds nothing, so the
  // command has `historicalConfirmed` only when the box was ticked, and never with the value
  // `false`.
  const confirmed = isConfirmed && ({ historicalConfirmed: true } as const)
  return { kind: 'downtime-training-review', requestId, before: request, approve, note, ...confirmed } as const
}

/** What happened earlier is approved on the DM's word only. */
function lacksHistory({ historicalContext }: TrainingRequest, { note, isConfirmed }: TrainingAnswer): boolean {
  // Any `historicalContext`, even an empty one, asks for both the tick and a note that is more
  // than spaces. A tick with a blank note still lacks something, while a request without the field
  // lacks nothing. This is asked for approval alone, so a denial needs no note.
  return historicalContext !== undefined && (!isConfirmed || !note.trim())
}

function decisionLabels({ lessonOrderId, minutes, feeCopper = 0 }: TrainingRequest) {
  // Approving a lesson moves money, so its label names hours and fee: 480 minutes and 1000 copper
  // read as 8 h and 10 gp. Other training costs nothing, and its labels name no sums.
  return lessonOrderId
    ? {
        approve: `Approve · count ${formatHours(minutes)} h · charge ${formatCopper(feeCopper)}`,
        deny: 'Deny · releases the hours',
      }
    : { approve: 'Approve recorded training time', deny: 'Deny training' }
}

/** What the DM writes to a decision, and what it means. */
export function TrainingAnswerFields({
  request,
  answer,
  onChange,
}: {
  /**
   * The fields hold no state. Whoever renders them owns the answer and gets a complete new one
   * with each change, with the other field copied over.
   */
  request: TrainingRequest
  answer: TrainingAnswer
  onChange: (answer: TrainingAnswer) => void
}) {
  const { npcName, trainerName, lessonOrderId, feeCopper = 0 } = request
  // The text follows the kind of request, because approving a lesson charges its payer and
  // approving other training does not.
  return (
    <>
      <LongTextField
        label="Training review note"
        hint="Players read it."
        rows={2}
        maxLength={4000}
        value={answer.note}
        onChange={(note) => onChange({ ...answer, note })}
      />
      <p className="small hint">
        {lessonOrderId
          ? `A paid lesson: ${npcName} teaches ${trainerName}. Confirm the teacher is suitable (there is no automatic level check), that they were together and the time was spent. Approving counts the hours and charges the lesson's payer ${formatCopper(feeCopper)} once; it grants nothing on the sheet. Denying releases the hours and moves no money.`
          : 'Confirm equal-or-lower levels, local conditions and completed time. When a sheet or class level is unavailable, record that confirmation here. Approval changes only the time allocation and tracking records.'}
      </p>
      {!lessonOrderId && (
        <CheckboxRow
          label="Confirm historical training: together, equal-or-lower levels and completed time at that time"
          checked={answer.isConfirmed}
          onChange={(isConfirmed) => onChange({ ...answer, isConfirmed })}
        />
      )}
    </>
  )
}

/** The answer that the DM is writing, wherever the request is looked at. */
export function useTrainingAnswer({ id }: TrainingRequest, isOver = false) {
  // No `isSame` is given, unlike in the request form, and only the note counts as text. `isOver`
  // tells the draft that the request has been decided elsewhere or already, and it is false unless
  // the caller says otherwise.
  return useDraft<TrainingAnswer>({
    form: `training-answer/${id}`,
    subject: 'answer to a training request',
    blank: () => ({ note: '', isConfirmed: false }),
    textOf: ({ note }) => note,
    isOver,
  })
}

function TrainingReviewForm({ request, locked }: { request: TrainingRequest; locked: boolean }) {
  const edit = useTrainingAnswer(request)
  const answer = edit.draft
  // There are three states: undecided, approve and deny. The check below must compare with
  // `undefined`, since `false` means that deny was chosen. The choice lives only as long as this
  // component, while the note is kept in the draft.
  const [approve, setApprove] = useState<boolean>()
  const labels = decisionLabels(request)
  if (approve === undefined) {
    return (
      <div className="training-acts">
        <Button variant="secondary" disabled={locked} onClick={() => setApprove(true)}>
          Approve…
        </Button>
        <Button variant="outline" disabled={locked} onClick={() => setApprove(false)}>
          Deny…
        </Button>
      </div>
    )
  }
  // From here the radio rows switch between the two sides, and nothing leads back to the two
  // buttons. The fieldset takes the focus when it appears, because the button that had it is gone
  // and keyboard users would lose their place.
  return (
    <WorldActionForm
      label="Record training decision"
      variant="secondary"
      edit={edit}
      submitDisabled={locked || (approve && lacksHistory(request, answer))}
      submit={() => reviewCommand(request, approve, answer)}
    >
      {/* The button that was pressed has made room for it. */}
      <fieldset ref={takeOver} tabIndex={-1} className="training-decision">
        <legend className="label">Training decision</legend>
        <RadioRow
          name={`${request.id}-decision`}
          label={labels.approve}
          checked={approve}
          onChoose={() => setApprove(true)}
        />
        <RadioRow
          name={`${request.id}-decision`}
          label={labels.deny}
          checked={!approve}
          onChoose={() => setApprove(false)}
        />
      </fieldset>
      <TrainingAnswerFields request={request} answer={answer} onChange={edit.change} />
    </WorldActionForm>
  )
}
