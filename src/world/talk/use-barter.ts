import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { isBarterableLot } from '#model/rules/npcs/barter/barter-table.ts'
import { isCounterOver } from '#model/rules/npcs/barter/counter-over.ts'
import {
  type BarterOffer,
  npcAttempts,
  playerBarterQuote,
  quoteNpcBarter,
  readNpcBarter,
} from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { failureText } from '#platform/failure-text.ts'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { loadMapNews } from '#rooms/resume-room.ts'
import type { CommandForm } from '#shell/use-command-form.ts'
import { sideOfTray } from '../counter/tray.ts'
import { barterAttemptLines } from './lines.ts'
import { emptyOffer, type OfferDraft } from './offer-counter.tsx'
import { type BarterAct, barterReplies, openAttemptReplies, type QuoteState } from './replies.ts'

interface BarterProps {
  table: CampaignTable
  npc: Npc
  character: Purse | undefined
  /** Goods are talked about right now. */
  isHaggling: boolean
  form: CommandForm
  /** Tells in the conversation, from here on, what comes of an offer. */
  report: (id: string) => void
  /** An offer was answered, and the haggling goes on. */
  onAnswer: () => void
}

/** Haggling with an NPC: what lies on the counter, what is offered for it, and how it was taken. */
export function useBarter({ table, npc, character, isHaggling, form, report, onAnswer }: BarterProps) {
  const [isOfferOpen, setOfferOpen] = useState(false)
  const [draft, setDraft] = useState<OfferDraft>(emptyOffer)
  /** The offers that were made or answered here stay in the conversation. */
  const [mine, setMine] = useState<readonly string[]>([])
  const purseId = character?.id ?? ''
  const attempts = npcAttempts(readNpcBarter(readWorld(table.journal.world)), npc.id).filter(
    ({ id, purseId: of, status }) =>
      of === purseId && (['countered', 'queued', 'confirm'].includes(status) || mine.includes(id)),
  )
  const open = attempts.at(-1)
  const rollingId = useRolling(attempts, mine)

  const lots = {
    give: table.holdings.filter((holding) => holding.purseId === purseId && isBarterableLot(holding)),
    ask: table.holdings.filter((holding) => holding.purseId === npc.id && isBarterableLot(holding)),
  }
  const offer: BarterOffer | undefined =
    character && isHaggling
      ? {
          npcId: npc.id,
          purseId,
          give: sideOfTray(purseId, draft.give),
          ask: sideOfTray(npc.id, draft.ask),
        }
      : undefined
  const isEmpty = !offer || [offer.give, offer.ask].every(({ copper, items }) => copper === 0 && items.length === 0)
  const quote = useBarterQuote(table, isEmpty ? undefined : offer)
  const { commandId, renew } = useCommandId(JSON.stringify(offer ?? null))
  const answering = useCommandId(`${open?.id} ${open?.revision}`)
  const carried = character ? coinsToCopper(character.coins) : 0
  const remember = (id: string) => setMine((ids) => (ids.includes(id) ? ids : [...ids, id]))

  const act = async (choice: BarterAct): Promise<void> => {
    switch (choice.do) {
      case 'toggle-offer':
        return setOfferOpen(!isOfferOpen)
      case 'sweeten':
        setDraft((now) => ({ ...now, give: { ...now.give, copper: now.give.copper + choice.copper } }))
        return setOfferOpen(true)
      case 'offer':
        if (!offer) return undefined
        // It has its place before it is there: its first look is already the one with the dice in the air.
        remember(commandId)
        report(commandId)
        await form.send(
          () => ({ kind: 'npc-barter-offer', id: commandId, ...offer, reply: choice.reply }),
          () => {
            setDraft(emptyOffer)
            setOfferOpen(false)
            renew()
          },
        )
        return undefined
      default: {
        const { attempt, decision } = choice
        const { id: attemptId, revision } = attempt
        remember(attemptId)
        await form.send(
          () => ({ kind: 'npc-barter-decide', id: answering.commandId, attemptId, revision, decision }),
          () => {
            answering.renew()
            if (decision !== 'accept-counter') onAnswer()
          },
        )
        return undefined
      }
    }
  }

  return {
    /** While an offer waits for an answer, only that can be talked about. */
    openReplies: openAttemptReplies(open, open && isCounterOver(table, open)),
    replies: barterReplies({ npc: npc.name, quote, isEmpty, isOfferOpen, coinsLeft: carried - draft.give.copper }),
    act,
    showOffer: setOfferOpen,
    /** What lies on the counter. */
    counter: isHaggling && isOfferOpen && character ? { draft, onChange: setDraft, lots, carried } : undefined,
    offer,
    quote,
    reports: attempts.map((attempt) => ({
      id: attempt.id,
      lines: barterAttemptLines(attempt, character?.name, attempt.id === rollingId),
    })),
    rollingId,
  }
}

const rollingTime = 900

/** The newest attempt whose dice still fall. Those that lay there before are known. */
function useRolling(attempts: readonly NpcBarterAttempt[], mine: readonly string[]): string | undefined {
  const isStill = useMediaQuery('(prefers-reduced-motion: reduce)')
  const [known, setKnown] = useState(() => new Set(attempts.flatMap(({ id, roll }) => (roll ? id : []))))
  const rolling = isStill ? undefined : attempts.find(({ id, roll }) => roll && mine.includes(id) && !known.has(id))?.id
  useEffect(() => {
    if (rolling === undefined) return undefined
    const timer = setTimeout(() => setKnown((ids) => new Set([...ids, rolling])), rollingTime)
    return () => clearTimeout(timer)
  }, [rolling])
  return rolling
}

const idle: QuoteState = { status: 'idle' }
const loading: QuoteState = { status: 'loading' }
/** So long an offer rests before the room is asked about it. */
const restingTime = 250

/** How an NPC would take an offer. In a room, only the server knows its rules; everywhere else they are here. */
function useBarterQuote(table: CampaignTable, offer: BarterOffer | undefined): QuoteState {
  const seat = useSeat()
  const { joined } = useRoomLink()
  const isRemote = joined && seat.role === 'player'
  const { role, purseIds } = seat
  const text = offer ? JSON.stringify(offer) : ''
  const own = useMemo((): QuoteState => {
    if (isRemote || !text) return idle
    try {
      const actor = { id: 'local', name: '', role, purseIds }
      return { status: 'ready', quote: playerBarterQuote(quoteNpcBarter(table, actor, JSON.parse(text))) }
    } catch (error) {
      return { status: 'error', message: failureText(error, 'Offer unavailable.') }
    }
  }, [isRemote, text, table, role, purseIds])

  const { journal, holdings } = table
  const [answer, setAnswer] = useState<{ text: string; state: QuoteState }>()
  const ask = useEffectEvent(async (isLeft: () => boolean) => {
    const show = (state: QuoteState) => {
      if (!isLeft()) setAnswer({ text, state })
    }
    try {
      const { requestNpcBarterQuote } = await loadMapNews()
      show({ status: 'ready', quote: await requestNpcBarterQuote(JSON.parse(text)) })
    } catch (error) {
      show({ status: 'error', message: failureText(error, 'The odds could not be checked.') })
    }
  })
  useEffect(() => {
    if (!isRemote || !text) return undefined
    let isLeft = false
    const timer = setTimeout(() => void ask(() => isLeft), restingTime)
    return () => {
      isLeft = true
      clearTimeout(timer)
    }
  }, [isRemote, text, journal, holdings])
  if (!isRemote || !text) return own
  // While others play on, the last odds stay until the new ones are there; the offer itself is judged once more.
  return answer?.text === text ? answer.state : loading
}
