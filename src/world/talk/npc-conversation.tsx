import { useEffect, useRef, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { coinsToCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { type BarterLineKey, npcBarterLine, npcTradesAlone } from '#model/rules/npcs/barter/barter-lines.ts'
import { persuasionModifier } from '#model/rules/npcs/barter/barter-odds.ts'
import { isBarterableLot } from '#model/rules/npcs/barter/barter-table.ts'
import {
  type BarterOffer,
  npcAttempts,
  quoteNpcBarter,
  readNpcBarter,
} from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { npcPresentForGroups } from '#model/rules/npcs/npc-presence.ts'
import { actorGroupIds } from '#model/rules/party/group-members.ts'
import { barterValuationBreakdown } from '#model/rules/prices/barter-valuation.ts'
import { PriceWhy } from '#market/price-why.tsx'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { Select } from '#ui/controls/select.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { ConversationLog } from './conversation-log.tsx'
import { barterAttemptLines, type ConversationLine, signedBonus } from './lines.ts'
import { emptyOffer, OfferCounter, type OfferDraft, sideOf } from './offer-counter.tsx'
import { barterReplies, farewell, openAttemptReplies, type QuoteState, type Reply, type ReplyAct } from './replies.ts'
import { ReplyList } from './reply-list.tsx'
import { useBarterQuote } from './use-barter-quote.ts'
import './talk.css'

interface NpcConversationProps {
  npc: Npc
  table: CampaignTable
  /** Follows the last words, where the conversation is a panel that closes. */
  onFarewell?: () => void
}

/** What was said here; an offer stands in it by its id, and is told anew from its record at every look. */
type Said = ConversationLine | { kind: 'attempt'; key: string; id: string }

type Branch = 'hub' | 'barter' | 'left'

/** A party character stands before somebody's counter, talks and haggles. */
export function NpcConversation(props: NpcConversationProps) {
  const seat = useSeat()
  const speakers = props.table.purses.filter(
    ({ id, kind, nonParty, control }) =>
      kind === 'character' && !nonParty && control !== 'npc' && (seat.role === 'dm' || seat.purseIds.includes(id)),
  )
  const [chosenId, choose] = useState('')
  const character = findById(speakers, chosenId) ?? speakers[0]
  // Somebody else begins another conversation.
  return <Talk key={character?.id} {...props} character={character} speakers={speakers} onSpeaker={choose} />
}

interface TalkProps extends NpcConversationProps {
  character: Purse | undefined
  speakers: readonly Purse[]
  onSpeaker: (id: string) => void
}

function Talk({ npc, table, onFarewell, character, speakers, onSpeaker }: TalkProps) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const state = readNpcBarter(readWorld(table.journal.world))
  const lineOf = (key: BarterLineKey) => npcBarterLine(npc, state.rules, key)
  const [said, setSaid] = useState<readonly Said[]>(() => [{ kind: 'npc', key: 'greet-0', text: lineOf('greet') }])
  const [branch, setBranch] = useState<Branch>('hub')
  const [isOfferOpen, setOfferOpen] = useState(false)
  const [draft, setDraft] = useState<OfferDraft>(emptyOffer)
  /** The offers that were made or answered here stay in the conversation. */
  const [mine, setMine] = useState<readonly string[]>([])
  const form = useCommandForm({ done: '', failed: "That didn't work. Your offer is kept." })
  const isStill = useMediaQuery('(prefers-reduced-motion: reduce)')
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(leaving.current), [])

  const purseId = character?.id ?? ''
  const attempts = npcAttempts(state, npc.id).filter(
    ({ id, purseId: of, status }) =>
      of === purseId && (['countered', 'queued', 'confirm'].includes(status) || mine.includes(id)),
  )
  const open = attempts.at(-1)
  const rollingId = useRolling(attempts, mine, isStill)

  const lots = {
    give: table.holdings.filter((holding) => holding.purseId === purseId && isBarterableLot(holding)),
    ask: table.holdings.filter((holding) => holding.purseId === npc.id && isBarterableLot(holding)),
  }
  const offer: BarterOffer | undefined =
    character && branch === 'barter'
      ? {
          npcId: npc.id,
          purseId,
          give: sideOf(purseId, draft.give, lots.give),
          ask: sideOf(npc.id, draft.ask, lots.ask),
        }
      : undefined
  const isEmpty = !offer || [offer.give, offer.ask].every(({ copper, items }) => copper === 0 && items.length === 0)
  const quote = useBarterQuote(table, isEmpty ? undefined : offer)
  const { commandId, renew } = useCommandId(JSON.stringify(offer ?? null))
  const answering = useCommandId(`${open?.id} ${open?.revision}`)
  const carried = character ? coinsToCopper(character.coins) : 0

  const speak = (...lines: readonly ({ kind: 'pc'; text: string; tag?: string } | { kind: 'npc'; text: string })[]) =>
    setSaid((all) => [...all, ...lines.map((line, index) => ({ ...line, key: `said-${all.length + index}` }))])

  const replies = openAttemptReplies(open) ?? repliesOf()
  function repliesOf(): Reply[] {
    if (branch === 'left') return [{ text: `Talk to ${npc.name} again`, act: { do: 'again' } }]
    if (branch === 'barter')
      return barterReplies({ npc: npc.name, quote, isEmpty, isOfferOpen, coinsLeft: carried - draft.give.copper })
    const isHere = npcPresentForGroups(npc, table, actorGroupIds(table, seat))
    return hubReplies(npc, isHere, character !== undefined)
  }

  const act = async (choice: ReplyAct) => {
    form.hush()
    switch (choice.do) {
      case 'barter':
        speak(
          { kind: 'pc', text: "I'd like to make you an offer.", tag: 'Barter' },
          { kind: 'npc', text: lineOf('barter') },
        )
        setBranch('barter')
        return setOfferOpen(true)
      case 'leave-barter':
        speak({ kind: 'pc', text: 'Never mind.' }, { kind: 'npc', text: lineOf('greet') })
        setBranch('hub')
        return setOfferOpen(false)
      case 'again':
        speak({ kind: 'npc', text: lineOf('greet') })
        return setBranch('hub')
      case 'farewell':
        speak({ kind: 'pc', text: 'Farewell.' }, { kind: 'npc', text: lineOf('bye') })
        setBranch('left')
        setOfferOpen(false)
        if (onFarewell) leaving.current = setTimeout(onFarewell, isStill ? 0 : 900)
        return undefined
      case 'toggle-offer':
        return setOfferOpen(!isOfferOpen)
      case 'sweeten':
        setDraft((now) => ({ ...now, give: { ...now.give, copper: now.give.copper + choice.copper } }))
        return setOfferOpen(true)
      case 'offer':
        return send(choice.reply)
      default:
        return answer(choice)
    }
  }

  const remember = (id: string) => setMine((ids) => (ids.includes(id) ? ids : [...ids, id]))

  async function send(reply: (ReplyAct & { do: 'offer' })['reply']) {
    if (!offer) return
    // It has its place before it is there: its first look is already the one with the dice in the air.
    remember(commandId)
    setSaid((all) => [
      ...all.filter((line) => line.kind !== 'attempt' || line.id !== commandId),
      { kind: 'attempt', key: `attempt-${commandId}`, id: commandId },
    ])
    await form.send(
      () => ({ kind: 'npc-barter-offer', id: commandId, ...offer, reply }),
      () => {
        setDraft(emptyOffer)
        setOfferOpen(false)
        renew()
      },
    )
  }

  async function answer({ attempt, decision }: ReplyAct & { do: 'answer' }) {
    const { id: attemptId, revision } = attempt
    remember(attemptId)
    await form.send(
      () => ({ kind: 'npc-barter-decide', id: answering.commandId, attemptId, revision, decision }),
      () => {
        answering.renew()
        if (decision !== 'accept-counter') setBranch('barter')
      },
    )
  }

  const section = useReplyKeys()
  const stage = useRef<HTMLDivElement>(null)
  const isCounterFull = branch === 'barter' && isOfferOpen
  const { cha } = persuasionModifier(table, purseId)
  return (
    <section ref={section} aria-label={`Talk to ${npc.name}`} className="talk">
      <div ref={stage} className="talk-stage">
        <Person name={npc.name} portrait={npc.portrait} />
        <div className="talk-plate">
          <p className="heading">{npc.name}</p>
          <p className="small hint">{npc.description.split('\n')[0]?.slice(0, 120)}</p>
        </div>
        <ConversationLog
          npc={npc.name}
          character={character?.name ?? 'You'}
          lines={composeLog(said, attempts, character?.name, rollingId)}
          isLive
          rollingId={rollingId}
        />
      </div>
      {branch === 'barter' && isOfferOpen && character && (
        <OfferCounter
          npc={npc.name}
          draft={draft}
          onChange={(next) => {
            form.hush()
            setDraft(next)
          }}
          lots={lots}
          carried={carried}
          quote={quote.status === 'ready' ? quote.quote : undefined}
        />
      )}
      {offer && character && <WhyAdd {...{ table, npc, character, offer, quote, isDm }} />}
      <div className="talk-near">
        <div className="talk-you">
          {character && <Person name={character.name} portrait={character.portrait} />}
          <div>
            <p className="font-semibold">{speakers.length > 1 ? 'Speaking as' : character?.name}</p>
            {character && <p className="small hint">{cha === null ? 'No character sheet' : `Charisma ${cha}`}</p>}
          </div>
          {speakers.length > 1 && (
            <Select
              aria-label="Speaking as"
              value={purseId}
              onChange={({ currentTarget }) => onSpeaker(currentTarget.value)}
            >
              {speakers.map(({ id, name }) => (
                <option key={id} value={id}>
                  {name}
                </option>
              ))}
            </Select>
          )}
        </div>
        <div className="talk-answers">
          <ReplyList
            replies={replies}
            isBusy={form.isBusy}
            onChoose={(choice) => void act(choice)}
            heard={isCounterFull ? undefined : stage}
          />
          <ErrorLine>{form.error}</ErrorLine>
        </div>
      </div>
    </section>
  )
}

/** A digit chooses the reply of that number, wherever the focus is on the way to the conversation. */
function useReplyKeys() {
  const section = useRef<HTMLElement>(null)
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const { target, key } = event
      const { current } = section
      if (!/^[1-9]$/.test(key) || event.ctrlKey || event.metaKey || event.altKey) return
      if (!current || !(target instanceof Element) || target.closest('input, textarea, select')) return
      if (!target.contains(current) && !current.contains(target)) return
      const reply = current.querySelectorAll('[data-reply]')[Number(key) - 1]
      if (!(reply instanceof HTMLElement)) return
      event.preventDefault()
      reply.click()
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [])
  return section
}

function hubReplies(npc: Npc, isHere: boolean, hasCharacter: boolean): Reply[] {
  const cannot = !npcTradesAlone(npc)
    ? `${npc.name} doesn't trade on their own. Use Trading & Barter.`
    : !isHere
      ? `${npc.name} isn't here.`
      : hasCharacter
        ? undefined
        : 'Choose a character first.'
  return [
    {
      tag: 'Barter',
      text: "I'd like to make you an offer.",
      ...(cannot !== undefined && { disabled: cannot }),
      act: { do: 'barter' },
    },
    {
      tag: 'Shop',
      text: "What's for sale around here?",
      note: "Opens the Market's shops at the party's location.",
      href: '/market',
    },
    { tag: 'Services', text: 'Do you offer any services?', disabled: `${npc.name} offers no services.` },
    {
      tag: 'Talk',
      text: 'Can I ask you something?',
      note: 'Your message thread with this NPC. The DM (or a controller) replies.',
      href: `/features/npcs?npc=${encodeURIComponent(npc.id)}#npc-messages`,
    },
    farewell,
  ]
}

/** First the greeting, then what waits from an earlier visit, then all that was said here. */
function composeLog(
  [first, ...rest]: readonly Said[],
  attempts: readonly NpcBarterAttempt[],
  character: string | undefined,
  rollingId: string | undefined,
): ConversationLine[] {
  const linesOf = (attempt: NpcBarterAttempt | undefined) =>
    attempt ? barterAttemptLines(attempt, character, attempt.id === rollingId) : []
  const placed = new Set(rest.flatMap((line) => (line.kind === 'attempt' ? line.id : [])))
  return [
    ...(first && first.kind !== 'attempt' ? [first] : []),
    ...attempts.filter(({ id }) => !placed.has(id)).flatMap(linesOf),
    ...rest.flatMap((line) => (line.kind === 'attempt' ? linesOf(findById(attempts, line.id)) : line)),
  ]
}

const rollingTime = 900

/** The newest attempt whose dice still fall. Those that lay there before are known. */
function useRolling(
  attempts: readonly NpcBarterAttempt[],
  mine: readonly string[],
  isStill: boolean,
): string | undefined {
  const [known, setKnown] = useState(() => new Set(attempts.flatMap(({ id, roll }) => (roll ? id : []))))
  const rolling = isStill ? undefined : attempts.find(({ id, roll }) => roll && mine.includes(id) && !known.has(id))?.id
  useEffect(() => {
    if (rolling === undefined) return undefined
    const timer = setTimeout(() => setKnown((ids) => new Set([...ids, rolling])), rollingTime)
    return () => clearTimeout(timer)
  }, [rolling])
  return rolling
}

interface WhyAddProps {
  table: CampaignTable
  npc: Npc
  character: Purse
  offer: BarterOffer
  quote: QuoteState
  isDm: boolean
}

/** Where the missing coins come from; how the NPC counts, only the DM reads. */
function WhyAdd({ table, npc, character, offer, quote: state, isDm }: WhyAddProps) {
  if (state.status !== 'ready') return null
  const { addCopper, kind, locked, bonus, cha, advantage } = state.quote
  if (addCopper === 0 || locked || (kind !== 'check' && kind !== 'refuse')) return null
  const { acceptPercent } = readNpcBarter(readWorld(table.journal.world)).rules
  const whole = isDm ? quoteNpcBarter(table, { id: 'local', name: '', role: 'dm', purseIds: [] }, offer) : undefined
  const breakdown = barterValuationBreakdown(addCopper, {
    npcName: npc.name,
    ...(whole && { given: whole.given, received: whole.received, acceptPercent }),
  })
  const negotiator = [
    `${character.name} negotiates: Persuasion ${signedBonus(bonus)}`,
    ...(cha === null ? [] : [`Charisma ${cha}`]),
    ...(advantage === 'normal' ? [] : [advantage]),
  ]
  const note = [`${negotiator.join(', ')}.`, breakdown.note].filter(Boolean).join(' ')
  return (
    <div className="talk-why">
      <PriceWhy breakdown={{ ...breakdown, note }} dm={isDm} label={`Why add ${formatCopper(breakdown.total)}?`} />
    </div>
  )
}
