/*
 * Shows the character's replies as a numbered group, where a reply becomes either a link or a
 * button. Pressing a usable button moves focus to the group, notes that an answer is due and
 * passes the act to the caller. Once a later render is no longer busy, the effect scrolls the
 * group and then the heard element into view. ReplyWords builds the inside of both forms, so links
 * and buttons read alike.
 */
import { Lock } from 'lucide-react'
import { type ReactNode, type RefObject, useEffect, useRef } from 'react'
import { AppLink } from '#shell/links/app-link.tsx'
import { ChancePips } from './fairness-scale.tsx'
import type { Reply, ReplyAct } from './replies.ts'
import { SpokenWords } from './words.tsx'

interface ReplyListProps {
  replies: readonly Reply[]
  isBusy: boolean
  onChoose: (act: ReplyAct) => void
  /** Where the answer is heard, if nothing on the counter matters more. */
  heard?: RefObject<HTMLElement | null> | undefined
}

/** What the character can say: numbered, so that a key is enough. */
export function ReplyList({ replies, isBusy, onChoose, heard }: ReplyListProps) {
  const group = useRef<HTMLDivElement>(null)
  // Kept in a ref because setting it must not cause a render; it carries the press over to the
  // effect after a later render.
  const isAnswered = useRef(false)
  const choose = (act: ReplyAct) => {
    // The chosen reply goes away; the next ones are right behind the focus.
    group.current?.focus({ preventScroll: true })
    isAnswered.current = true
    onChoose(act)
  }
  // Whatever came of it, the answer is in sight, and what can be said next.
  useEffect(() => {
    // The effect has no dependency list and runs after every render, so this flag limits the
    // scrolling to once for an answer.
    if (isBusy || !isAnswered.current) return
    isAnswered.current = false
    group.current?.scrollIntoView({ block: 'nearest' })
    heard?.current?.scrollIntoView({ block: 'nearest' })
  })
  return (
    <div
      ref={group}
      role="group"
      aria-label="Your replies"
      data-one-press
      data-first-tap
      tabIndex={-1}
      className="talk-replies"
    >
      <p className="caps">{isBusy ? '…' : 'Your reply'}</p>
      {replies.map((reply, index) => {
        const { href, disabled, act, isNext } = reply
        const content = <ReplyWords reply={reply} number={index + 1} />
        const marks = { className: 'talk-reply', 'data-reply': '', 'data-next': isNext && !disabled ? '' : undefined }
        const key = `${index} ${reply.text}`
        // A locked reply with an href falls through to the button, so its link can't be followed.
        if (href !== undefined && disabled === undefined) {
          return (
            <AppLink key={key} href={href} {...marks}>
              {content}
            </AppLink>
          )
        }
        // With aria-disabled the button still takes focus and clicks, which is why onClick repeats
        // the same checks.
        return (
          <button
            key={key}
            type="button"
            {...marks}
            aria-disabled={isBusy || disabled !== undefined}
            onClick={() => !isBusy && disabled === undefined && act && choose(act)}
          >
            {content}
          </button>
        )
      })}
    </div>
  )
}

function ReplyWords({ reply, number }: { reply: Reply; number: number }): ReactNode {
  const { tag, text, note, disabled, chance } = reply
  // A reason that is the same as the reply's text is dropped, so that it isn't read twice.
  const reason = disabled !== undefined && disabled !== text ? disabled : undefined
  const remarks = [reason, note].filter(Boolean).join(' ')
  return (
    <>
      <span className="talk-number">{disabled === undefined ? number : <Lock size={16} aria-label="Locked" />}</span>
      <span>
        {tag && (
          <span className="font-semibold">
            [<SpokenWords words={tag} />]{' '}
          </span>
        )}
        <span className="font-serif text-base">{text}</span>
      </span>
      {remarks && (
        <span className="talk-note">
          {chance !== undefined && <ChancePips chance={chance} />}
          {remarks}
        </span>
      )}
    </>
  )
}
