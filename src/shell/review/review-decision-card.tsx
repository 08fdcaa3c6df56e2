import { type KeyboardEvent, type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { clsx } from 'clsx'
import { failureText } from '#platform/failure-text.ts'
import { reviewAge } from '#model/rules/review/review-queue.ts'
import type { ReviewOutcome } from '#model/rules/review/review-request.ts'
import { latinKey } from '#platform/latin-key.ts'
import { useTimely } from '#platform/while-seen.ts'
import type { CommandOutcome } from '#rooms/command-outcome.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { reportFault } from '#ui/controls/report-fault.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { useFault } from '#ui/messages/use-fault.ts'
import { DraftNotice, type SentDraft } from '../drafts/draft-notice.tsx'
import { AppLink } from '../links/app-link.tsx'
import { DenyPanel } from './deny-panel.tsx'
import { DecidedLine, RequestMoney } from './review-card-parts.tsx'
import { InHandContext, type ReviewCardProps, type ReviewDecision, reviewOutcomeLabels } from './review-cards.ts'
import { focusReviewCard, nextUndecidedCard } from './review-focus.ts'
import './review.css'
import { campaignNow } from '#storage/state/room-link.ts'

/** What came of a decision, which may be another end than it was meant to have. */
export interface RecordedDecision extends CommandOutcome, Pick<ReviewDecision, 'isTold'> {
  ended?: ReviewOutcome
}

/** False: it was not done, and the user has been told why. */
type Recorded = Promise<RecordedDecision | boolean>

interface ReviewDecisionCardProps extends Omit<ReviewCardProps, 'table'> {
  /** The kind of request, in a word or two. */
  label: string
  /** Says what is asked where the row's own words aren't enough. */
  what?: ReactNode
  /** What its answers come to, where none is a yes or a no to anybody. */
  endsAs?: ReviewOutcome
  approveLabel?: string
  denyLabel?: string
  onApprove?: () => Recorded
  /** Where it is looked at and approved, if that can't be done on a card. */
  reviewHref?: string
  /** Gets the reason that was typed, or an empty text. */
  onDeny?: (reason: string) => Recorded
  denyReason?: 'none' | 'optional' | 'required'
  denyReasonLabel?: string
  /** Stands below the reason. */
  denyExtra?: ReactNode
  /** Why it can't be approved now. */
  approveBlocked?: string
  /** Something is still missing for a denial. */
  denyBlocked?: boolean
  /** Answers that are neither yes nor no. */
  otherAnswers?: readonly { label: string; onAnswer: () => Recorded }[]
  /** Names the way to what came of it, where there is something to look at. */
  receiptLabel?: string | undefined
  /** Where that is, if not where such requests live. */
  receiptHref?: string
  /** Stands between the request and its buttons. */
  children?: ReactNode
  /** What the DM writes to it there (`useDraft`). */
  edit?: SentDraft
  /** The children stay after the decision. */
  keepBody?: boolean
  id?: string
}

const notRecorded = 'Not recorded. Nothing changed'

/** One request, with what the DM can answer; once decided, a line that tells the answer. */
export function ReviewDecisionCard(props: ReviewDecisionCardProps) {
  const { row, label, decided, onDecided, savedReasons, children, edit, keepBody, id, endsAs } = props
  const { what = (decided && row.about) ?? row.what } = props
  const {
    approveLabel = 'Approve',
    onApprove,
    reviewHref,
    approveBlocked,
    denyBlocked = false,
    otherAnswers = [],
  } = props
  const { denyLabel = 'Deny', onDeny, denyReason = 'none', denyReasonLabel = 'Reason (optional)', denyExtra } = props
  const card = useRef<HTMLElement>(null)
  const age = useTimely(() => reviewAge(row.at, campaignNow()))
  const [isBusy, setBusy] = useState(false)
  const [fault, setFault] = useFault()
  const [refused, setRefused] = useState<ReviewOutcome>()
  const [isDenying, setDenying] = useState(false)
  const [reason, setReason] = useState('')
  const isInHand = useContext(InHandContext) === row.key && !decided
  const lacksReason = denyReason === 'required' && reason.trim() === ''
  const isCovered = (row.balanceAfter ?? 0) >= 0
  useEffect(() => {
    // "Insufficient funds" is untrue as soon as there are enough.
    if (isCovered) setFault('')
  }, [isCovered, setFault])

  async function decide(outcome: ReviewOutcome, record: () => Recorded): Promise<void> {
    if (isBusy || (outcome !== 'denied' && reportFault(card.current))) return
    setBusy(true)
    setFault('')
    const next = nextUndecidedCard(card.current, 1)
    try {
      const result = await record()
      if (result === false) {
        setFault(`${notRecorded}; check the message and try again.`)
        return
      }
      edit?.settle()
      if (outcome === 'denied' && reason.trim()) savedReasons.remember(reason.trim())
      setDenying(false)
      const recorded: Partial<RecordedDecision> = typeof result === 'object' ? result : {}
      const { ended = endsAs ?? outcome, isTold = false, status } = recorded
      // The pressed button is gone: without a next card, the focus stays with this one, and its name says the answer.
      onDecided({ ...recorded, outcome: ended, isTold: isTold || (!next && status !== 'pending') })
      requestAnimationFrame(() => focusReviewCard(next ?? card.current))
    } catch (error) {
      setRefused(endsAs ?? outcome)
      setFault(failureText(error, `${notRecorded}.`))
      // The pressed button was off meanwhile, and a button that is off has no focus.
      requestAnimationFrame(() => document.activeElement === document.body && focusReviewCard(card.current))
    } finally {
      setBusy(false)
    }
  }

  function approve(): void {
    if (onApprove && !approveBlocked) void decide('approved', onApprove)
  }

  function deny(): void {
    if (denyReason !== 'none' && !isDenying) setDenying(true)
    else if (onDeny && !lacksReason && !denyBlocked) void decide('denied', () => onDeny(reason.trim()))
  }

  function closeDenying(): void {
    setDenying(false)
    card.current?.focus()
  }

  function press(control: 'approve' | 'deny'): void {
    card.current?.querySelector<HTMLElement>(`[data-review-${control}]:not(:disabled)`)?.click()
  }

  function readKey(event: KeyboardEvent<HTMLElement>): void {
    if (event.target !== event.currentTarget || event.altKey || event.ctrlKey || event.metaKey) return
    const actions: Partial<Record<string, () => void>> = {
      j: () => focusReviewCard(nextUndecidedCard(card.current, 1)),
      k: () => focusReviewCard(nextUndecidedCard(card.current, -1)),
      ...(!decided && { a: () => press('approve'), d: () => press('deny') }),
    }
    const key = latinKey(event)
    const action = actions[key]
    if (!action) return
    event.preventDefault()
    // The focus goes on to the next card: a key that is held would decide that one too, and all after it.
    if (!event.repeat || key === 'j' || key === 'k') action()
  }

  const name = `${label}: ${row.who}${typeof what === 'string' ? `, ${what}` : ''}`
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- keys for whoever decides many
    <article
      ref={card}
      id={id}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the keys go by the card that has the focus
      tabIndex={0}
      aria-label={decided ? `${reviewOutcomeLabels[decided.outcome]}: ${name}` : name}
      className={clsx('review-ask', decided && 'review-ask--done', isInHand && 'is-in-hand')}
      data-review-card
      data-first-tap
      data-decided={decided?.outcome}
      onKeyDown={readKey}
    >
      {decided ? (
        // What is decided here has often left the list before it is recorded, and is said only then.
        <DecidedLine {...props} what={what} decided={isBusy ? { ...decided, isTold: true } : decided} />
      ) : (
        <>
          <p className="review-kind">
            <Badge>{label}</Badge>
            <span className="hint">{age}</span>
          </p>
          <div className="review-what">
            <h3 className="name">{row.who}</h3>
            <p>{what}</p>
          </div>
          <RequestMoney row={row} />
        </>
      )}
      {children && (!decided || keepBody) && (
        <div className="review-body">
          {children}
          {edit && <DraftNotice of={edit} />}
        </div>
      )}
      {!decided && (onApprove ?? onDeny) && (
        <>
          {isDenying && (
            <DenyPanel
              who={row.who}
              label={denyReasonLabel}
              reason={reason}
              onChange={setReason}
              onClose={closeDenying}
              savedReasons={savedReasons}
            >
              {denyExtra}
            </DenyPanel>
          )}
          <div className="review-acts">
            {reviewHref !== undefined && (
              <AppLink
                href={reviewHref}
                data-review-approve
                className={buttonClass(isInHand ? 'primary' : 'secondary')}
              >
                Review
              </AppLink>
            )}
            {onApprove && (
              <Button
                variant={isInHand && !isDenying ? 'primary' : 'secondary'}
                disabled={isBusy || Boolean(approveBlocked)}
                data-review-approve
                onClick={approve}
              >
                {isBusy ? 'Saving…' : approveLabel}
              </Button>
            )}
            {onDeny && (
              <Button
                variant={isDenying ? 'primary' : 'outline'}
                disabled={isBusy || denyBlocked || (isDenying && lacksReason)}
                data-review-deny
                onClick={deny}
              >
                {denyReason === 'none' || isDenying ? denyLabel : `${denyLabel}…`}
              </Button>
            )}
            {isDenying && (
              <Button variant="ghost" onClick={closeDenying}>
                Cancel
              </Button>
            )}
            {!isDenying &&
              otherAnswers.map(({ label: answer, onAnswer }) => (
                <Button
                  key={answer}
                  variant="secondary"
                  disabled={isBusy}
                  onClick={() => void decide('resolved', onAnswer)}
                >
                  {answer}
                </Button>
              ))}
          </div>
          {approveBlocked && <p className="review-body small hint">{approveBlocked}</p>}
        </>
      )}
      {/* Whoever says no reads why it says "Approved": another device was first. */}
      {fault && (!decided || (refused && refused !== decided.outcome)) && (
        <div className="review-body">
          <ErrorLine>{fault}</ErrorLine>
        </div>
      )}
    </article>
  )
}
