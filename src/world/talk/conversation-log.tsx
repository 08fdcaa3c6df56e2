import { useEffect, useRef, useState } from 'react'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { BarterRollCard } from './barter-roll-card.tsx'
import type { ConversationLine } from './lines.ts'
import { ServiceReceipt } from './services/service-receipt.tsx'
import { ShareRumourButton } from './services/share-rumour-button.tsx'
import { SpokenWords } from './words.tsx'
import '../counter/counter.css'
import './talk.css'

interface ConversationLogProps {
  npc: string
  /** Who talks with them. */
  character: string
  lines: readonly ConversationLine[]
  /** It is going on: new lines are read out, come into view, and type themselves out. */
  isLive?: boolean
  /** The dice of this attempt still fall. */
  rollingId?: string | undefined
}

/** What was said, with the speaker in a column of its own; the latest sentence is the largest. */
export function ConversationLog({ npc, character, lines, isLive = false, rollingId }: ConversationLogProps) {
  const list = useRef<HTMLOListElement>(null)
  const latest = lines.findLast(({ kind }) => kind === 'npc')?.key
  const last = lines.at(-1)?.key
  // Down to the last line; of a long receipt, its head is what tells, below the words that came with it.
  const isReceipt = lines.at(-1)?.kind === 'service-receipt'
  useEffect(() => {
    const { firstElementChild: top, lastElementChild: end } = list.current ?? {}
    const sight = isReceipt ? end?.previousElementSibling : end
    if (isLive && top instanceof HTMLElement && sight instanceof HTMLElement)
      list.current?.scrollTo({ top: sight.offsetTop - top.offsetTop })
  }, [isLive, last, isReceipt])
  return (
    <ol
      ref={list}
      className="talk-said"
      // It scrolls: the keyboard has to reach what was said before.
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
      tabIndex={isLive ? 0 : undefined}
      aria-label={`Conversation with ${npc}`}
      aria-live={isLive ? 'polite' : undefined}
    >
      {lines.map((line) => (
        <li
          key={line.key}
          className={line.kind === 'npc' ? 'talk-npc' : undefined}
          data-latest={isLive && line.key === latest ? '' : undefined}
        >
          {line.kind === 'npc' && <b>{npc}</b>}
          {line.kind === 'pc' && <b>{character}</b>}
          <LineWords line={line} npc={npc} isTyped={isLive && line.key === latest} rollingId={rollingId} />
        </li>
      ))}
    </ol>
  )
}

interface LineWordsProps {
  line: ConversationLine
  npc: string
  isTyped: boolean
  rollingId: string | undefined
}

function LineWords({ line, npc, isTyped, rollingId }: LineWordsProps) {
  switch (line.kind) {
    case 'npc':
      return isTyped ? <TypedLine text={line.text} /> : <p>{line.text}</p>
    case 'pc':
      return (
        <p>
          {line.tag && <span className="font-semibold">[{line.tag}]</span>} “{line.text}”
        </p>
      )
    case 'offer':
      return (
        <p>
          {line.who} offers <strong>{line.give}</strong> for <strong>{line.ask}</strong>.
        </p>
      )
    case 'receipt':
      return (
        <p className="talk-receipt" data-tone="paper">
          <span>
            Gave <strong>{line.gave}</strong>
          </span>
          <span className="arrow arrow--both">⇄</span>
          <span>
            Received <strong>{line.received}</strong>
          </span>
        </p>
      )
    case 'roll':
      return <BarterRollCard attempt={line.attempt} isRolling={line.attempt.id === rollingId} />
    case 'service-receipt':
      return <ServiceReceipt order={line.order} payer={line.payer} />
    case 'rumour':
      return (
        <p>
          {line.told} <ShareRumourButton text={line.text} npcName={npc} purseId={line.purseId} />
        </p>
      )
    default:
      return (
        <p>
          <SpokenWords words={line.text} />
        </p>
      )
  }
}

const [lettersAtOnce, pause] = [2, 22]

/** Words appear as they are said; a press, any key or a wish for stillness shows them all. Readers hear the whole line. */
function TypedLine({ text }: { text: string }) {
  const isStill = useMediaQuery('(prefers-reduced-motion: reduce)')
  const [shown, setShown] = useState(0)
  const isDone = isStill || shown >= text.length
  useEffect(() => {
    if (isDone) return undefined
    const timer = setInterval(() => setShown((count) => count + lettersAtOnce), pause)
    const finish = () => setShown(Infinity)
    window.addEventListener('keydown', finish)
    window.addEventListener('pointerdown', finish)
    return () => {
      clearInterval(timer)
      window.removeEventListener('keydown', finish)
      window.removeEventListener('pointerdown', finish)
    }
  }, [isDone])
  if (isDone) return <p>{text}</p>
  return (
    <p>
      <span className="read-aloud">{text}</span>
      <span aria-hidden>
        {text.slice(0, shown)}
        <span className="invisible">{text.slice(shown)}</span>
      </span>
    </p>
  )
}
